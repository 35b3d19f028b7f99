import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { tones, withProperties } from '../../base/kind.ts';
import { QZ_RadioButton2 } from './QZ_RadioButton2.ts';
import { checkStyles } from './tick.ts';

/** A check box with a colour of its own. */
export class QZ_CheckBox2 extends withProperties(QZ_RadioButton2, { icon: 'fa-check-square', iconColor: tones.ink, text: 'Check box' }) {
  override readonly isOneOfSeveral = false;
  override readonly styles = checkStyles;

  /** What has been agreed on a board is ticked off there. */
  override takeClick({ clientX, clientY }: { readonly clientX: number; readonly clientY: number }): void {
    const box = this.element.querySelector('.kind-glyph')?.getBoundingClientRect();
    if (!box || clientX < box.left || clientX > box.right || clientY < box.top || clientY > box.bottom) return;
    QZ_ChangeManager.edit([this], () => {
      this.selected = !this.selected;
    });
  }
}
