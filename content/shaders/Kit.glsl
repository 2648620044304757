// Shirt, shorts, socks and boots of a player. The colour of the boots is his own.
each vec4 boots = vec4(0.92, 0.92, 0.94, 1);
// 0 by day, higher under floodlights.
uniform float _Glossiness = 0;
#use Figure
#fragment
vec4 Paint()
{
    vec3 c = texture(picture, uv).rgb;
    if (tint.g > 0.75) c *= boots.rgb;
    return vec4(Figure(c, normalize(normal), tint.r, tint.g * 0.25 + 0.03 + _Glossiness), 1);
}
