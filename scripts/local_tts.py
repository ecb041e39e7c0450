"""Speaks the items {text, voice, language, output} of a manifest with the Qwen voice, as 48 kHz mono WAV files."""

import array
import math
import os
import subprocess
import sys

sys.dont_write_bytecode = True  # the application's folder is not ours to write in

from local_models import LANGUAGES, for_each, read_manifest, snapshot_of

MODEL = "mlx-community/Qwen3-TTS-12Hz-0.6B-CustomVoice-8bit"


def speak(model, item, file):
    language = LANGUAGES.get(item.get("language"), "auto")
    samples = array.array("f")
    for result in model.generate_custom_voice(text=item["text"], speaker=item["voice"], language=language):
        samples.extend(result.audio.tolist())
    if not samples or not all(map(math.isfinite, samples)):
        raise ValueError("the model made no sound")
    ffmpeg = os.environ.get("QUENLOMIR_FFMPEG") or "ffmpeg"
    source = ["-f", "f32le", "-ar", str(model.sample_rate), "-ac", "1", "-i", "-"]
    target = ["-ar", "48000", "-c:a", "pcm_s16le", "-f", "wav", str(file)]
    subprocess.run([ffmpeg, "-y", "-v", "error", *source, *target], input=samples.tobytes(), check=True)


def main():
    items = read_manifest(__doc__)
    folder = snapshot_of(MODEL, "TTS_MODEL_MISSING")
    from mlx_audio.tts.utils import load_model

    model = load_model(folder)
    for_each(items, lambda item, file: speak(model, item, file))


if __name__ == "__main__":
    main()
