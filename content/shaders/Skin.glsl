// 0 by day, higher under floodlights.
uniform float _Glossiness = 0;
#use Figure
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal), c = color.rgb * mix(vec3(1.08, 0.86, 0.78), vec3(1.07, 0.96, 0.94), tint.r);
    return vec4(Flesh(c, n, tint.r, 0.16 + _Glossiness), 1);
}
