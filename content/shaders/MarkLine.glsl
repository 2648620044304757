// A thin line on the grass, computed from distances in metres.
// Size of the mark in metres, its shape (2: ring, 3: line, 4: line that fades backwards), and the width of the line.
each vec4 measure = vec4(2, 2, 2, 0.05);
// Number of segments of a ring, or metres between the dashes of a line (0: solid); fraction of each segment or dash that is left
// out; rotation of the ring (1: a full turn), or offset along the line in metres; fraction of the ring that is drawn.
each vec4 pieces = vec4(0, 0, 0, 1);
// Metres between the arrows on a line (0: none); position of a highlight that moves along the line, from 0 to 1 (below 0: none).
each vec2 along = vec2(0, -1);
#fragment
float Cover(float from, float rim, float pixel)
{
    return clamp((min(from + pixel * 0.5, rim) - max(from - pixel * 0.5, -rim)) / pixel, 0.0, 1.0);
}

vec4 Paint()
{
    vec2 p = (uv - 0.5) * measure.xy;
    float rim = measure.w * 0.5, all;
    if (measure.z < 2.5)
    {
        float from = length(p) - (measure.x - 0.3) * 0.5, pixel = max(fwidth(from), 0.002);
        all = Cover(from, rim, pixel);
        if (all <= 0.0) return vec4(0);
        float round = atan(p.y, p.x) / 6.2831853 + 0.5;
        all *= step(round, pieces.w);
        // The pieces fade over 3 cm at their ends.
        if (pieces.x > 0.0)
        {
            float piece = fract((round + pieces.z) * pieces.x), long_side = 6.2831853 * length(p) / pieces.x;
            float inside = min(piece - pieces.y * 0.5, 1.0 - pieces.y * 0.5 - piece) * long_side;
            all *= clamp(inside / max(pixel, 0.03) + 0.5, 0.0, 1.0);
        }
    }
    else
    {
        float pixel = max(fwidth(p.y), 0.002), pixel_x = max(fwidth(p.x), 0.002), part = uv.x;
        all = Cover(p.y, rim, pixel);
        if (along.x > 0.0)
        {
            // A flat arrow, one metre long.
            float at = fract((p.x - pieces.z) / along.x) * along.x;
            all = all * 0.5 + clamp(((1.0 - at) * 0.2 - abs(p.y)) / pixel + 0.5, 0.0, 1.0) * step(at, 1.0);
        }
        else if (pieces.x > 0.0)
        {
            float at = fract((p.x - pieces.z) / pieces.x) - pieces.y;
            all *= clamp(min(at, 1.0 - pieces.y - at) * pieces.x / pixel_x + 0.5, 0.0, 1.0);
        }
        if (measure.z > 3.5) all *= part * part;
        else all *= clamp(min(part, 1.0 - part) * measure.x * 2.5, 0.0, 1.0);
        if (along.y >= 0.0)
        {
            float from = (part - along.y * 1.3 + 0.15) * measure.x;
            all *= 0.7 + 0.9 * exp(-from * from);
        }
    }
    all = min(all, 1.0) * color.a;
    return vec4(color.rgb * all, all);
}
