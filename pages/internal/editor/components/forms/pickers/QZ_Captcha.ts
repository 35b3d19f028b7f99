/*
 * Draws the captcha's text turned and slanted, together with a scribble of two curves.
 */
import { fill, font, frame, html, label, QZ_Component, tones, withProperties } from '../../base/kind.ts';
import '../forms.css';
import { fieldBorder, fieldPaper, sized } from '../field.ts';

/** Slanted letters behind a scribble. */
export class QZ_Captcha extends withProperties(
  QZ_Component,
  fieldPaper(),
  fill({ fillColors: [tones.wash, tones.paper] }),
  fieldBorder(),
  { text: 'W7kp3X' },
  font({ fontColor: tones.ink, fontSize: 28, fontWeight: 'bold' }),
  sized(180, 64),
) {
  override draw() {
    // With `preserveAspectRatio` set to none, the drawing of 100 by 40 stretches to the shape of
    // its box instead of keeping its own proportions.
    const scribble = html`<svg class="form-scribble" viewBox="0 0 100 40" preserveAspectRatio="none">
      <path d="M5 27C20 6 32 34 48 20S78 8 95 24M6 14C28 32 44 10 60 23S82 30 94 12" />
    </svg>`;
    return frame(this, [label(this, { textAlign: 'center', letterSpacing: '0.16em', transform: 'rotate(-4deg) skewX(-14deg)' }), scribble]);
  }
}
