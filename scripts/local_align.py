"""Times the words of the items {audio, text, language, output} of a manifest with the Qwen forced aligner."""

import json
import sys

sys.dont_write_bytecode = True  # the application's folder is not ours to write in

from local_models import LANGUAGES, for_each, read_manifest, snapshot_of

MODEL = "mlx-community/Qwen3-ForcedAligner-0.6B-8bit"


def kept(text):
    return "".join(character for character in text if character.isalnum() or character == "'")


def align(model, item, file):
    # The Chinese mode times Han characters one by one and Latin words whole, so it also serves mixed sentences.
    language = LANGUAGES.get(item["language"], "Chinese")
    units = [
        {"text": kept(unit.text), "start": float(unit.start_time), "end": float(max(unit.start_time, unit.end_time))}
        for unit in model.generate(item["audio"], text=item["text"], language=language)
        if kept(unit.text)
    ]
    if not units or "".join(unit["text"] for unit in units).lower() != kept(item["text"]).lower():
        raise ValueError("the aligner's words are not those of the text")
    file.write_text(json.dumps({"model": MODEL, "units": units}, ensure_ascii=False), encoding="utf-8")


def main():
    # A sentence of punctuation alone has nothing to time.
    items = [item for item in read_manifest(__doc__) if kept(item["text"])]
    folder = snapshot_of(MODEL, "ALIGNER_MODEL_MISSING")
    from mlx_audio.stt.utils import load_model

    model = load_model(str(folder))
    for_each(items, lambda item, file: align(model, item, file))


if __name__ == "__main__":
    main()
