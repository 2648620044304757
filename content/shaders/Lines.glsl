// Grass with lines. They are computed from distances, so they are sharp both near and far away.
uniform vec4 field = vec4(53, 33, 16, 20);
uniform vec4 goal_area = vec4(5.5, 9.2, 11, 9.15);
#use Grass
// How much of a pixel a line covers, from the distance to the middle of the line.
float Band(float from_line, float pixel)
{
    return max(min(from_line + pixel * 0.5, 0.06) - max(from_line - pixel * 0.5, -0.06), 0.0) / pixel;
}

vec4 Paint()
{
    vec2 p = world.xz, a = abs(p), pixel = max(fwidth(p), vec2(0.002));
    float both = max(pixel.x, pixel.y) * 0.8, box = field.x - field.z, small = field.x - goal_area.x, all = 0.0;
    if (a.x < field.x + 0.06) all += Band(a.y - field.y, pixel.y);
    if (a.y < field.y + 0.06)
    {
        all += Band(a.x - field.x, pixel.x) + Band(p.x, pixel.x);
        if (a.y < field.w + 0.06) all += Band(a.x - box, pixel.x);
        if (a.y < goal_area.y + 0.06) all += Band(a.x - small, pixel.x);
        if (a.x < field.x)
        {
            if (a.x > box) all += Band(a.y - field.w, pixel.y);
            if (a.x > small) all += Band(a.y - goal_area.y, pixel.y);
            all += Band(length(field.xy - a) - 1.0, both);
        }
        float spot = length(vec2(a.x - field.x + goal_area.z, a.y)), middle = length(p);
        if (a.x < box) all += Band(spot - goal_area.w, both);
        all += Band(middle - goal_area.w, both) + clamp((0.13 - min(spot, middle)) / both + 0.5, 0.0, 1.0);
    }
    vec3 mown = fract((p.x + 53.0) * 0.0849057) < 0.5 ? vec3(1.105, 1.075, 0.98) : vec3(0.865, 0.92, 0.935);
    return Grass(tint.rgb * mown, tint.a, min(all, 1.0));
}
