// Banners and cloths on the stands.
uniform float dusk = 0;
#use Home
#fragment
vec4 Paint()
{
    vec3 c = Home(texture(picture, uv).rgb) * color.rgb;
    return vec4(c * (vec3(0.5) + 0.35 * sky_color + 0.22 * sun_color) * mix(1.0, clamp(1.2 - world.y * 0.05, 0.2, 1.0), dusk), 1);
}
