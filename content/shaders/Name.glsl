// The name on a player's back. "letters" holds up to 16 letters, four per number with 6 bits each: their index in the texture of
// the alphabet.
each vec4 letters = vec4(0);
each float length = 0;
#use Figure
#fragment
vec4 Paint()
{
    float wide = min(1.0 / max(length, 1.0), 0.115), at = (uv.x - 0.5) / wide + length * 0.5, place = floor(at);
    if (place < 0.0 || place >= length) return vec4(0);
    float four = letters[int(place) / 4], letter = mod(floor(four / pow(64.0, mod(place, 4.0))), 64.0);
    vec2 cell = vec2(mod(letter, 8.0) + clamp(at - place, 0.02, 0.98), floor(letter / 8.0) + uv.y) / vec2(8, 5);
    vec2 share = vec2(0.125 / wide, 0.2);
    vec4 c = textureGrad(picture, cell, dFdx(uv) * share, dFdy(uv) * share) * vec4(color.rgb * color.a, color.a);
    return vec4(Figure(c.rgb, normalize(normal), tint.r, 0.0) * c.a, c.a);
}
