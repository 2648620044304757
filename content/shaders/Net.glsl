#fragment
vec4 Paint()
{
    vec4 c = texture(picture, uv);
    return vec4(c.rgb * color.rgb * (sky_color + sun_color * 0.7), c.a) * color.a;
}
