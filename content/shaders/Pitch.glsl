// Grass with mowing stripes and lines. Lines are worked out from distances, so they are sharp from near and from afar.
uniform vec4 field = vec4(53, 33, 16, 20);
uniform vec4 goal_area = vec4(5.5, 9.2, 11, 9.15);
uniform vec4 grass = vec4(0.235, 0.43, 0.125, 1);
uniform float stripe = 5.889;
#fragment
float Band(float from_line, float pixel)
{
    const float half_width = 0.06;
    return max(min(from_line + pixel * 0.5, half_width) - max(from_line - pixel * 0.5, -half_width), 0.0) / pixel;
}

float Lines(vec2 p, vec2 pixel)
{
    vec2 a = abs(p);
    float round_pixel = max(pixel.x, pixel.y) * 0.8, edge = field.x + 0.06, side = field.y + 0.06;
    if (a.x > edge + pixel.x || a.y > side + pixel.y) return 0.0;
    float box = field.x - field.z, small = field.x - goal_area.x, all;
    all = Band(a.y - field.y, pixel.y) + Band(a.x - field.x, pixel.x) + Band(p.x, pixel.x);
    if (a.x > box - 7.0)
    {
        if (a.y < field.w + 0.06) all += Band(a.x - box, pixel.x);
        if (a.x > box) all += Band(a.y - field.w, pixel.y);
        if (a.y < goal_area.y + 0.06) all += Band(a.x - small, pixel.x);
        if (a.x > small) all += Band(a.y - goal_area.y, pixel.y);
        float spot = length(vec2(a.x - field.x + goal_area.z, a.y));
        if (a.x < box) all += Band(spot - goal_area.w, round_pixel);
        all += clamp((0.13 - spot) / round_pixel + 0.5, 0.0, 1.0);
        all += Band(length(a - field.xy) - 1.0, round_pixel);
    }
    else
    {
        float middle = length(p);
        all += Band(middle - goal_area.w, round_pixel) + clamp((0.15 - middle) / round_pixel + 0.5, 0.0, 1.0);
    }
    return min(all, 1.0);
}

// How much of a pixel lies on the lighter one of two stripes.
float Stripes(float at, float pixel)
{
    float t = at / stripe, w = max(pixel / stripe, 0.02);
    vec2 ends = vec2(t + w * 0.5, t - w * 0.5);
    vec2 sum = floor(ends * 0.5) + clamp(fract(ends * 0.5) * 2.0 - 1.0, 0.0, 1.0);
    return (sum.x - sum.y) / w;
}

vec4 Paint()
{
    vec2 p = world.xz, pixel = max(fwidth(p), vec2(0.002)), a = abs(p);
    vec3 fine = texture(picture, p * 0.13).rgb;
    float far = clamp(max(pixel.x, pixel.y) * 9.0, 0.0, 1.0);
    vec3 c = grass.rgb;
    bool inside = a.x < field.x + 4.5 && a.y < field.y + 4.5;
    if (inside)
    {
        float bands = Stripes(p.x + field.x, pixel.x), cross_bands = Stripes(p.y + field.y + 100.0, pixel.y);
        c *= 0.84 + 0.24 * bands + 0.07 * cross_bands;
    }
    else c *= 0.86;
    // Tired grass: before the goals, along the middle, where linesmen run.
    vec2 mouth = vec2((field.x - 3.0 - a.x) / 5.0, a.y / 5.5);
    float worn = exp(-dot(mouth, mouth)) * 0.9 + exp(-dot(p, p) * 0.03) * 0.3 + exp(-pow((a.x - field.x + 11.0), 2.0) * 0.3 - p.y * p.y * 0.3) * 0.4;
    worn = clamp(worn * (fine.g * 2.2 - 0.35), 0.0, 0.75);
    c = mix(c, vec3(0.40, 0.38, 0.19), worn);
    c *= 0.82 + 0.36 * fine.g;
    c *= mix(0.55 + 0.9 * fine.r, 1.0, far * 0.75);
    c = mix(c, c * vec3(1.18, 1.04, 0.8), fine.b * 0.5);
    float line = Lines(p, pixel) * (0.86 + 0.14 * fine.g);
    c = mix(c, vec3(0.90, 0.92, 0.88), line * 0.93);
    if (a.x > field.x + 8.2 || a.y > field.y + 5.6) c = vec3(0.19, 0.22, 0.20) * (0.85 + 0.3 * fine.r);
    return vec4(c * (sky_color * 0.92 + sun_color * (max(sun.y, 0.0) * Sunlight() * 1.25)), 1);
}
