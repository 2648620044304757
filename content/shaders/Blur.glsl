// Gaussian blur in one direction. The distance between the samples is a fraction of the image's size.
uniform vec2 _BlurSize = vec2(0);
#fragment
vec4 Paint()
{
    vec4 all = texture(picture, uv) * 0.2042;
    all += (texture(picture, uv + _BlurSize * 1.4) + texture(picture, uv - _BlurSize * 1.4)) * 0.3040;
    all += (texture(picture, uv + _BlurSize * 3.3) + texture(picture, uv - _BlurSize * 3.3)) * 0.0939;
    return all;
}
