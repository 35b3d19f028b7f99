import type { PlacedByHand } from '../../canvas/input/drawing.ts';
import { finish, type InSteps } from '../../model/sharing/in-steps.ts';
import type { Lettered } from '../../model/symbols.ts';
import { wordsOf } from '../base/box.ts';
import { fittingSize } from '../base/fitting-size.ts';
import {
  alignedText,
  assignVisibly,
  box,
  customCSS,
  QuickToolbar,
  QZ_Component,
  spacing,
  toolButton,
  withProperties,
} from '../base/kind.ts';

const size = {
  esize: { width: 160, height: 24 },
  /** The width that its words have given it. Whoever draws or pulls the box gives it another, in which they wrap. */
  wordsWidth: 0,
};

/** How much of a change of its width goes to its left. */
const leftShare = { left: 0, justify: 0, center: 0.5, right: 1 };

/** A block of rich text. */
export class QZ_Text
  extends withProperties(QZ_Component, alignedText({ text: 'Text' }), spacing(), customCSS(), size)
  implements PlacedByHand, Lettered
{
  override readonly hasThemes = true;
  override readonly growsWithText = true;

  override get RICHTEXT() {
    return true;
  }

  override draw() {
    const beyond = `${leftShare[this.textAlign] * 100}%`;
    // While somebody writes, the words reach beyond the box until it follows them.
    const oneLine = {
      position: 'relative',
      left: beyond,
      translate: `-${beyond}`,
      width: 'max-content',
      minWidth: '100%',
      whiteSpace: 'nowrap',
    };
    return box(this, this.isAsWideAsWords ? oneLine : {});
  }

  private get isAsWideAsWords(): boolean {
    return this.wordsWidth > 0 && this.wordsWidth === this.width;
  }

  override leavesOut(name: string): boolean {
    return name === 'wordsWidth' ? !this.isAsWideAsWords : name === 'cssJson' && !this.cssJson;
  }

  hugWords(): void {
    finish(this.huggingWords());
  }

  private *huggingWords(): InSteps<void> {
    if (!this.element.isConnected) return;
    this.renderNow();
    // While somebody writes, the drawn words are hidden.
    const probe = wordsOf(this).cloneNode(true) as HTMLElement;
    Object.assign(probe, { hidden: false });
    Object.assign(probe.style, { position: 'absolute', width: 'max-content', minWidth: '0', height: 'auto', whiteSpace: 'nowrap' });
    this.element.append(probe);
    yield;
    const { offsetWidth, offsetHeight } = probe;
    yield;
    probe.remove();
    const share = leftShare[this.textAlign];
    // `offsetWidth` is rounded, and half a pixel less would cut the last letter. A centred text grows by the same on both sides.
    const width = offsetWidth + 1 + (share === 0.5 ? Math.abs(this.width - offsetWidth - 1) % 2 : 0);
    this.ecoordinates = { x: this.x + (this.width - width) * share, y: this.y };
    this.esize = { width, height: Math.max(size.esize.height, offsetHeight) };
    this.wordsWidth = width;
  }

  override followText() {
    return this.isAsWideAsWords ? this.huggingWords() : undefined;
  }

  followLetters(sizeBefore: number): void {
    if (!this.isAsWideAsWords) return;
    const { fontSize, lineHeight, height } = this;
    const lines = Math.max(1, Math.round(height / (sizeBefore * lineHeight)));
    const width = Math.ceil(((this.width - 1) * fontSize) / sizeBefore) + 1;
    this.ecoordinates = { x: this.x + (this.width - width) * leftShare[this.textAlign], y: this.y };
    this.esize = { width, height: Math.max(size.esize.height, Math.ceil(lines * fontSize * lineHeight)) };
    this.wordsWidth = width;
  }
}

export class QZ_TextQuickSettings extends QuickToolbar<QZ_Text> {
  override controls() {
    return [
      toolButton('Fit the text to its box', 'text-resize', () => this.edit((text) => assignVisibly(text, 'fontSize', fittingSize(text)))),
    ];
  }
}
