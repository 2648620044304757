// Averages four points around each pixel. Their distance is a fraction of the image's size.
uniform vec2 _BlurSize = vec2(0);
#fragment
vec4 Paint()
{
    vec2 other = vec2(_BlurSize.x, -_BlurSize.y);
    return (texture(picture, uv + _BlurSize) + texture(picture, uv - _BlurSize) + texture(picture, uv + other)
        + texture(picture, uv - other)) / 4;
}
