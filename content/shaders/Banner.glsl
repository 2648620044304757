// Banners and cloths on the stands.
#use Home
#fragment
vec4 Paint()
{
    vec3 c = Home(texture(picture, uv).rgb) * color.rgb;
    return vec4(c * (vec3(0.5) + 0.35 * sky_color + 0.22 * sun_color), 1);
}
