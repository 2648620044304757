// Prints on cloth: numbers, crests, the captain's armband.
#use Figure
#fragment
vec4 Paint()
{
    vec4 c = texture(picture, uv) * vec4(color.rgb * color.a, color.a);
    return vec4(Figure(c.rgb, normalize(normal), tint.r, 0.0) * c.a, c.a);
}
