// Banners and cloths on the stands.
uniform float dusk = 0;
#use Home
#fragment
vec4 Paint()
{
    vec3 c = texture(picture, uv).rgb;
    // If the club plays in white, the banners with their white letters become dark.
    if (dot(home_color.rgb, vec3(0.3, 0.59, 0.11)) > 0.75)
        c = mix(c, vec3(0.09, 0.13, 0.26), clamp((c.r - 1.2 * max(c.g, c.b)) * 2.6, 0.0, 1.0));
    c = Home(c) * color.rgb;
    return vec4(c * (vec3(0.5) + 0.35 * sky_color + 0.22 * sun_color) * mix(1.0, clamp(1.2 - world.y * 0.05, 0.2, 1.0), dusk), 1);
}
