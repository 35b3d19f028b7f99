import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';

interface Recoloured {
  readonly label: string;
  readonly color: string;
  readonly palette: readonly string[];
  readonly preview: (color: string) => void;
  readonly write: (color: string) => void;
}

/** Offers colours beside a button. All that is tried until the picker closes is one step. */
export function recolor(button: HTMLElement, { label, color, palette, preview, write }: Recoloured): void {
  let chosen = '';
  const show = (color: string) => {
    chosen = color;
    preview(color);
  };
  const closed = openColorPicker(button, label, opaqueColor({ value: color, preview: show, write: show }), palette);
  closed?.addEventListener('abort', () => chosen && write(chosen), { once: true });
}
