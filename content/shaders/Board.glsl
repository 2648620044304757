// Advertising boards, which shine by themselves.
#fragment
vec4 Paint()
{
    vec3 c = texture(picture, uv).rgb * color.rgb;
    return vec4(c * (vec3(0.62) + 0.3 * sky_color + 0.18 * sun_color), 1);
}
