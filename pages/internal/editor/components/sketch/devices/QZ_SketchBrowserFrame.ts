/*
 * Inks a window, its top bar and up to three round buttons, with the address as HTML in the bar.
 */
import { PropertiesPanel } from '../../base/kind.ts';
import { QZ_BrowserFrame } from '../../devices/QZ_BrowserFrame.ts';
import { within } from '../../forms/field.ts';
import { boxFigure, oval, rectangle, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** The window of a web browser; its text is the address. */
export class QZ_SketchBrowserFrame extends twinOf(QZ_BrowserFrame, sketchFill(), ['headerColor', 'buttonColor']) {
  override draw() {
    const [bar, line] = [Math.min(Math.trunc(this.fontSize) + 20, this.height), within(this.borderWidth, 0)];
    const buttons = [15, 35, 55].map((x) => x + line + 5 < this.width && oval(x + line, bar / 2 - 2.5 + line, 10));
    // The last button ends at `line + 60`, so this margin clears it by 4 pixels.
    const address = this.banded(this.heading(), { height: `${bar}px`, margin: `${line / 2}px 0 0 ${line + 64}px` });
    return sketch(this, [boxFigure(this), rectangle(line / 2, line / 2, this.width - line, bar), ...buttons], address);
  }
}

export class QZ_SketchBrowserFrameSettings extends PropertiesPanel {}
