// People who work beside the pitch. The mesh has the colours that they all share; the texture coordinates say which parts differ
// from person to person.
uniform vec4 home_color = vec4(0.75, 0.13, 0.16, 1);
uniform vec4 away_color = vec4(0.92, 0.92, 0.94, 1);
uniform vec2 cheer = vec2(0.12, 0.12);
// The colour of the skin, and in its fourth component how fair the hair is.
each vec4 skin = vec4(0.87, 0.66, 0.53, 0.2);
// The team of a substitute (0: none), and a random number from 0 to 1.
each vec4 who = vec4(0);
#use Figure
#vertex
void Place()
{
    vec3 coat = who.x > 1.5 ? away_color.rgb : who.x > 0.5 ? home_color.rgb : color.rgb;
    if (uv.x > 2.5) tint.rgb = mix(vec3(0.08, 0.06, 0.05), vec3(0.52, 0.4, 0.24), skin.a);
    else if (uv.x > 1.5) tint.rgb = skin.rgb;
    else if (uv.x > 0.5) tint.rgb = coat;
    // Substitutes celebrate together with their team's fans.
    float joy = who.x > 1.5 ? cheer.y : who.x > 0.5 ? cheer.x : 0.0;
    world.y += max(sin(time * (6.0 + 2.0 * who.y) + who.y * 60.0), 0.0) * joy * joy * 0.3;
}
#fragment
vec4 Paint() { return vec4(Figure(tint.rgb, normalize(normal), tint.a, 0.05), 1); }
