/*
 * Draws a card that presents one font as a sample, its weights, four sizes or the alphabet.
 * Drawing also asks for the font's faces; once they are there, extents measured too early are
 * dropped, the card is drawn again and, if this window had fitted it before, its height is
 * corrected. Edits of the properties in `shaping` fit the height as well while `autoFit` is on.
 */
import './cards.css';
import { html, nothing } from 'lit';
import { quotedFamily } from '#common/fonts/local-fonts.ts';
import { counted } from '#common/utils/amounts.ts';
import { customCSS, inlineStyle, withProperties } from '../../base/kind.ts';
import { Widget } from '../base/Widget.ts';
import { type Extents, type FontInfo, fontExtents, getFontInfo, loadFaces } from './font-faces.ts';
import { getVariantRows, shownVariantRows, type VariantRow } from './font-variants.ts';

export { QZ_FontPreview_IDQuickSettings, QZ_FontPreview_IDSettings } from './font-panels.ts';

export type PreviewType = 'sample' | 'weights' | 'sizes' | 'alphabet';

const card = {
  text: 'The quick brown fox',
  fileID: '',
  previewType: 'weights' as PreviewType,
  fontSize: 28,
  captionSize: 12,
  textAlign: 'left',
  showFontName: true,
  showFontDetails: true,
  shownWeights: '',
  autoFit: true,
  borderColor: '#D9DBE3',
  esize: { width: 440, height: 260 },
};

/**
 * Widths for when the content cannot be measured. `sample` has none, so choosing it fits the
 * height and leaves the width alone.
 */
const PREVIEW_WIDTHS: Partial<Record<PreviewType, number>> = { weights: 440, sizes: 520, alphabet: 480 };
/**
 * Translates `textAlign` for the rows of weights and sizes; `left` is not listed and falls back to
 * `start`.
 */
const ROW_JUSTIFY: Record<string, string> = { center: 'center', right: 'end', justify: 'space-between' };
const MIN_WIDTH = 200;
/** The properties that its size depends on. */
const shaping =
  'previewType fontType fileID isGoogleFontUsed text captionSize fontSize fontWeight fontStyle showFontName showFontDetails shownWeights'.split(
    ' ',
  );
const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ\nabcdefghijklmnopqrstuvwxyz\n0123456789 &@?!.,';

/** Presents one font in its faces. It keeps the size that it was saved with, until somebody changes what it shows. */
export class QZ_FontPreview_ID extends withProperties(Widget, card, customCSS()) {
  override readonly kindTitle = 'Font preview';
  /** False while its faces are on their way. */
  embedLoaded = true;
  /**
   * The font last asked for. It is set before the wait, so redraws in the meantime do not ask
   * again.
   */
  private facesFont = '';
  /** Whether this window has fitted the size, perhaps before the faces had come. */
  private isFittedHere = false;
  /**
   * Extents are multiples of the font size, so one entry for a family and a text serves every
   * size.
   */
  private readonly extentCache = new Map<string, Extents>();

  get variantRows(): VariantRow[] {
    return getVariantRows(getFontInfo(this).variants);
  }

  override getSaidContent(): string {
    return [this.fontType, this.text].join('\n');
  }

  /**
   * Fits the card whatever `autoFit` says, and may change the width, which followEdit() never
   * does.
   */
  setPreviewType(previewType: PreviewType): void {
    this.previewType = previewType;
    this.sizeToContent(PREVIEW_WIDTHS[previewType]);
  }

  /** Fits the height to the content; given a `width`, also the width. `width` counts where the content cannot be measured. */
  sizeToContent(width?: number): void {
    this.isFittedHere = true;
    // The width goes first, because wrapping makes the height depend on it. A measured width of
    // 150 becomes 200; without a measurement `weights` gets 440.
    if (width) this.width = Math.max(MIN_WIDTH, this.naturalSize(true)?.width ?? width);
    this.height = this.naturalSize()?.height ?? this.height;
  }

  override prepare(): void {
    this.sizeToContent();
  }

  override followEdit(changed: ReadonlySet<string>): void {
    if (this.autoFit && shaping.some((name) => changed.has(name))) this.sizeToContent();
  }

  protected override get cardLook() {
    return { font: `400 ${this.captionSize}px/1.2 var(--qz-font)`, textDecoration: 'none', padding: '20px', gap: '10px' };
  }

  protected content(): unknown {
    const info = getFontInfo(this);
    // Not awaited, so the card shows at once. Calling it at each drawing costs little, as an
    // unchanged font returns early.
    void this.askForFaces(info);
    const details = `${info.source} · ${counted(getVariantRows(info.variants).length, 'style')} · ${this.fontSize}px`;
    return html`${this.showFontName ? html`<b class="font-name">${info.name}</b>` : nothing}
      ${this.showFontDetails ? html`<span class="font-caption">${details}</span>` : nothing}
      ${this.preview(info)}`;
  }

  private preview(info: FontInfo): unknown {
    const { fontSize: size, fontWeight: weight, fontStyle: style, text } = this;
    const own = { size, weight, style };
    if (this.previewType === 'alphabet')
      return [this.sample(info, own, true), this.sample(info, { ...own, size: size * 0.8 }, true, alphabet)];
    // `sample` ends here with one wrapping text, and so does a value that is none of the known
    // types.
    if (this.previewType !== 'weights' && this.previewType !== 'sizes') return this.sample(info, own, true, text);
    // With a font size of 28 the `sizes` rows come out at 42, 28, 21 and 14 pixels, labelled
    // `42px` and so on.
    const rows =
      this.previewType === 'weights'
        ? shownVariantRows(getVariantRows(info.variants), this.shownWeights).map((row) => ({ ...row, size }))
        : [1.5, 1, 0.75, 0.5].map((share) => ({ ...own, size: Math.round(size * share), label: `${Math.round(size * share)}px` }));
    // The longest label sets the least width of all captions, so that the samples line up:
    // `Regular 400` asks for 11ch. There is always a row, since both the variants and the shown
    // weights fall back to a full list.
    const minWidth = `${Math.max(...rows.map(({ label }) => label.length))}ch`;
    return rows.map(
      (row) => html`<div class="font-row" style=${inlineStyle({ justifyContent: ROW_JUSTIFY[this.textAlign] ?? 'start' })}>
        <span class="font-caption" style=${inlineStyle({ minWidth })}>${row.label}</span>${this.sample(info, row, false)}
      </div>`,
    );
  }

  private sample({ family }: FontInfo, face: { size: number; weight: string; style: string }, wraps: boolean, text = this.text): unknown {
    const key = `${family}|${text}`;
    const extents = this.extentCache.get(key) ?? fontExtents(family, text);
    this.extentCache.set(key, extents);
    // The overhang becomes padding in em and so grows with the size: 0.1 at 28 pixels leaves 2.8
    // pixels for glyphs that reach beyond their advance width.
    const style = inlineStyle({
      fontFamily: `${quotedFamily(family)}, sans-serif`,
      fontSize: `${face.size}px`,
      fontWeight: face.weight,
      fontStyle: face.style,
      lineHeight: extents.line,
      padding: `0 ${extents.right}em 0 ${extents.left}em`,
      textDecoration: this.textDecoration,
      ...(wraps ? { whiteSpace: 'pre-line', overflowWrap: 'anywhere' } : { whiteSpace: 'pre' }),
    });
    return html`<div dir="auto" ?data-words=${text === this.text} style=${style}>${text}</div>`;
  }

  private async askForFaces(info: FontInfo): Promise<void> {
    // The variants belong to the key: when a directory font gets its list only during loading, the
    // redraw sees a new key and asks once more, now for the listed faces.
    const key = `${info.family}|${info.variants}`;
    if (key === this.facesFont) return;
    this.facesFont = key;
    this.embedLoaded = false;
    await loadFaces(info);
    // Another font was asked for during the wait, and its own call does the rest.
    if (key !== this.facesFont) return;
    this.embedLoaded = true;
    // These extents may have been measured with a substitute font. They have to go before
    // render(), which would reuse them.
    this.extentCache.clear();
    this.render();
    this.editor?.checkLoaded?.();
    // Where this window has not fitted the card, the saved size stays, so that merely opening it
    // changes nothing.
    if (!this.isFittedHere || !this.autoFit || !this.canEdit) return;
    const { height } = this;
    this.sizeToContent();
    // Only a height that really changed is shared.
    if (this.height !== height) this.e2xml.share('esize');
  }
}
