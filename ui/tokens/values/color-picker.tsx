import { hexByte, rgbToHex } from '../../../common/tokens/token-notation.ts';

interface ColorPickerProps {
  text: string;
  label: string;
  onPick: (text: string) => void;
}

/** The browser's own picker. It knows no opacity, so what the text had stays. */
export function ColorPicker({ text, label, onPick }: ColorPickerProps) {
  const [red, green, blue, alpha] = channelsOf(text);
  const opacity = alpha < 255 ? hexByte(alpha) : '';
  return (
    <input
      type="color"
      className="token-value-editor__picker"
      aria-label={label}
      value={rgbToHex([red, green, blue])}
      onChange={(event) => onPick(event.target.value + opacity)}
    />
  );
}

/** Asks the browser, which reads every notation of a colour. What is none counts as black. */
function channelsOf(text: string): [number, number, number, number] {
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!canvas || !CSS.supports('color', text)) return [0, 0, 0, 255];
  canvas.canvas.width = 1;
  canvas.canvas.height = 1;
  canvas.fillStyle = text;
  canvas.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0, alpha = 255] = canvas.getImageData(0, 0, 1, 1).data;
  return [red, green, blue, alpha];
}
