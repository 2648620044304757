// The threads of a net. From afar they would be too thin to see, so they are made stronger.
#fragment
vec4 Paint()
{
    vec4 c = texture(picture, uv) * (1.0 + clamp(fwidth(uv.x) * 3.0 - 0.1, 0.0, 0.9));
    return min(vec4(c.rgb * color.rgb * (sky_color + sun_color * 0.7), c.a) * color.a, vec4(1));
}
