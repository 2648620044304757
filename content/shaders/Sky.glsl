uniform vec4 above = vec4(0.16, 0.36, 0.68, 1);
uniform vec4 horizon = vec4(0.70, 0.82, 0.92, 1);
uniform vec4 cloud = vec4(1, 0.99, 0.97, 0.75);
#fragment
vec4 Paint()
{
    vec3 way = normalize(world - eye);
    float up = max(way.y, 0.0);
    vec3 c = mix(horizon.rgb, above.rgb, sqrt(up) * (0.88 + 0.12 * sqrt(up)));
    float glow = max(dot(way, sun), 0.0);
    // Raises the glow to the powers of 12 and 600, by repeated squaring.
    float g4 = glow * glow * glow * glow, g8 = g4 * g4, g16 = g8 * g8, g64 = g16 * g16 * g16 * g16, g256 = g64 * g64 * g64 * g64;
    c += sun_color * (g8 * g4 * 0.25 + g256 * g256 * g64 * g16 * g8 * 2.0);
    vec2 at = way.xz / (up + 0.12) * 0.11 + vec2(time * 0.0006, 0);
    float cover = smoothstep(0.42, 0.72, textureLod(picture, at, 0.0).r) * smoothstep(0.02, 0.16, up) * cloud.a;
    return vec4(mix(c, cloud.rgb, cover), 1);
}
