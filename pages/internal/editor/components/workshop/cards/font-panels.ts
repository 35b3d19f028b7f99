/*
 * Builds the settings panel and the toolbar of the font preview, with a popover of chips for the
 * faces and the upload of a font file. The chips sit in one element that the toolbar keeps, filled
 * on opening and again whenever the controls are built while it is in the document. An uploaded
 * file is first tried as a font, and only then do its ID and name go to the card.
 */
import { html, render } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { openPopover } from '#common/widgets/popover.ts';
import { alert } from '#common/widgets/questions.ts';
import { choice, dropDown, PropertiesPanel, pixelRow, switchBox, toolButton } from '../../base/kind.ts';
import type { AnyPart } from '../../base/SettingsPart.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { pickWeight, shownVariantRows, type VariantRow } from './font-variants.ts';
import type { PreviewType, QZ_FontPreview_ID } from './QZ_FontPreview_ID.ts';

/**
 * The Record type demands an entry for each PreviewType, so a new type does not compile until it
 * is added here.
 */
const previewTypes: Record<PreviewType, { label: string; icon: IconName }> = {
  sample: { label: 'Sample text', icon: 'blockquote' },
  weights: { label: 'Weights', icon: 'bold' },
  sizes: { label: 'Sizes', icon: 'text-resize' },
  alphabet: { label: 'Alphabet', icon: 'letter-t' },
};

export class QZ_FontPreview_IDSettings extends PropertiesPanel<QZ_FontPreview_ID> {
  override controls() {
    // Goes through setPreviewType() instead of writing the property, because that also fits the
    // card to the new preview.
    const write = (type: PreviewType) => this.edit((card) => card.setPreviewType(type));
    return [
      dropDown('Preview', { value: this.property('previewType').value, write }, previewTypes, { width: 'wide' }),
      pixelRow('Caption size', this.property('captionSize'), 200),
      switchBox('Follow the content', this.property('autoFit'), { width: 'wide' }),
    ];
  }

  protected override shows(part: AnyPart): boolean {
    // The part is recognised by its title, so renaming it would make it show up here.
    return part.title !== 'Font' && super.shows(part);
  }
}

export class QZ_FontPreview_IDQuickSettings extends WidgetToolbar<QZ_FontPreview_ID> {
  private readonly chips = Object.assign(document.createElement('div'), {
    className: 'qz-popover font-chips',
    role: 'dialog',
    ariaLabel: 'Faces',
  });

  override controls() {
    // Open chips would otherwise keep showing the state from before an edit.
    if (this.chips.isConnected) this.listWeights();
    const openChips = ({ currentTarget }: Event) => {
      this.listWeights();
      openPopover(currentTarget as HTMLElement, this.chips);
    };
    const write = (type: PreviewType) => this.edit((card) => card.setPreviewType(type));
    return [
      choice('Preview', { value: this.property('previewType').value, write }, previewTypes),
      toolButton('Faces', 'list', openChips),
      this.toggle('Font name', 'showFontName', 'text-caption'),
      this.toggle('Font details', 'showFontDetails', 'info-circle'),
      toolButton('Upload a font file', 'upload', () => this.uploadFont()),
    ];
  }

  applyFontFile(record?: { readonly id?: string | null; readonly name: string }): void {
    if (!record?.id) return;
    // Only the last ending is cut: `My.Font.ttf` becomes `My.Font`. `isGoogleFontUsed` has to be
    // off, since getFontInfo() looks at it before it considers the file.
    const values = { fileID: record.id, fontType: record.name.replace(/\.\w+$/, ''), isGoogleFontUsed: false };
    this.edit((card) => Object.assign(card, values));
  }

  private async uploadFont(): Promise<void> {
    const library = await this.editor.use('imageController');
    const [stored] = (await library?.chooseFiles(['file'], { multiple: false, accept: '.ttf,.otf,.woff,.woff2' })) ?? [];
    if (!stored) return;
    // A trial under a throwaway name. The face is not added to the document; load() merely rejects
    // if the bytes are no font.
    const face = new FontFace('probe', await stored.file.arrayBuffer());
    // With both handlers in one then(), the alert answers a failed load only, not an error in
    // applyFontFile().
    await face.load().then(
      () => this.applyFontFile(stored.image),
      () => alert('This file is no font.', { detail: stored.file.name }),
    );
  }

  /** Among the weights a chip shows or hides its row; in the other previews it picks the face. */
  private listWeights(): void {
    const [first] = this.components;
    if (!first) return;
    // The rows are read once, because the getter builds new objects each time and isOn() compares
    // them by identity.
    const { variantRows, shownWeights, fontWeight, fontStyle } = first;
    const hasRows = first.previewType === 'weights';
    // Rows carry numeric weights, so the keywords are translated: `bold` marks the chip of 700.
    const weight = fontWeight === 'normal' ? '400' : fontWeight === 'bold' ? '700' : fontWeight;
    const isOn = (row: VariantRow) =>
      hasRows ? shownVariantRows(variantRows, shownWeights).includes(row) : row.weight === weight && row.style === fontStyle;
    const take = (row: VariantRow) =>
      this.edit((card) => {
        // pickWeight() gives nothing when the last row would go, and the list then stays. With the
        // four default faces and an empty list, pressing 400 stores `400italic,700,700italic`;
        // pressing it again stores an empty list, which means all.
        if (hasRows) card.shownWeights = pickWeight(card.variantRows, card.shownWeights, row.key) ?? card.shownWeights;
        else Object.assign(card, { fontWeight: row.weight, fontStyle: row.style });
      });
    const chip = (row: VariantRow) =>
      html`<button class="qz-btn" aria-pressed=${isOn(row)} @click=${() => take(row)}>${icon('check')}${row.label}</button>`;
    render(variantRows.map(chip), this.chips);
  }
}
