#use Figure
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal), c = color.rgb * mix(vec3(1.06, 0.88, 0.82), vec3(1), tint.r);
    return vec4(Figure(c, n, tint.r, 0.14), 1);
}
