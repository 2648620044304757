// The large cloth that the home fans hold up before a match, with the club's colours and crest. Their hands move it all the time.
uniform float dusk = 0;
uniform vec4 home_color = vec4(0.72, 0.12, 0.16, 1);
// How much of the cloth is raised, from 0 to 1. The fans lower it by pulling it down over the wall in front of the first row.
uniform float raised = 1;
uniform sampler2D crest;
#vertex
void Place()
{
    float back = 1.0 - uv.y, gone = (1.0 - raised) * 12.8;
    vec2 wave = vec2(world.x * 0.55 + time * 2.1, back * 9.0 - time * 3.2);
    float high = sin(wave.x) * cos(wave.y) * 0.22 + sin(wave.x * 2.3 + wave.y * 0.7) * 0.1;
    world += vec3(0, high - gone * 0.5, -gone);
    // Folds catch the light.
    normal = vec3(0.9 + cos(wave.x) * cos(wave.y) * 0.13 - sin(wave.x) * sin(wave.y) * 0.12, 0, 0);
}
#fragment
vec4 Paint()
{
    if (uv.y > raised) return vec4(0);
    // Position in metres, from the middle of the cloth.
    vec2 p = (uv - 0.5) * vec2(32, 14.3);
    float edge = min(16.0 - abs(p.x), 7.15 - abs(p.y));
    vec3 own = home_color.rgb, white = vec3(0.93), c = abs(fract(p.x / 6.4) - 0.5) < 0.25 ? own : white;
    if (dot(own, vec3(0.3, 0.59, 0.11)) > 0.8) c = abs(fract(p.x / 6.4) - 0.5) < 0.25 ? own : vec3(0.12, 0.14, 0.2);
    if (edge < 0.45) c = white;
    // The crest, on a background of its own.
    float from = length(p);
    if (from < 6.2) c = from < 5.9 ? white : own * 0.6;
    vec4 sign = texture(crest, p / 10.4 + 0.5);
    if (abs(p.x) < 5.2 && abs(p.y) < 5.2) c = c * (1.0 - sign.a) + sign.rgb;
    return vec4(c * normal.x * (sky_color * 0.8 + sun_color * 0.4) * mix(1.0, 0.75, dusk), 1);
}
