/*
 * Connects the general import dialog with wireframes. The base class asks for a text, and the
 * overrides here tell it how to parse, describe and draw the result; open then applies the page it
 * gets back. One ImportedScreen runs through all these steps, and prepare changes its nodes in
 * place.
 */
import { addressNow } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { DocumentImport, type ImportPreview, type ImportWords } from '../../base/DocumentImport.ts';
import { deviceOr } from '../drawing/devices.ts';
import { render } from '../drawing/screen.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { type ImportedScreen, mostLetters, parse } from './read-import.ts';
import { storePictures } from './store-pictures.ts';

/** Reads a wireframe from a text or a file, shows it, and puts it in the place of the present one. */
export class QZ_WireframeImportController extends DocumentImport<ImportedScreen> {
  protected override readonly longest = mostLetters;
  protected override readonly words: ImportWords = {
    noun: 'wireframe',
    accept: '.json,.txt,.md,.html,.htm',
    hint: 'The JSON of a screen, or a web page',
    placeholder: '{"device": "phone", "nodes": [{"type": "button", "text": "Go"}]}',
  };
  protected override readonly prepare = {
    label: 'Taking in the pictures',
    // storePictures writes the new addresses into these same nodes, so the page need not be handed
    // back.
    run: ({ page }: ImportedScreen) => storePictures(this.wireframe.editor, page.nodes),
  };

  constructor(private readonly wireframe: QZ_Wireframe_ID) {
    super();
  }

  async open(): Promise<void> {
    const { wireframe } = this;
    // An empty answer leaves the wireframe as it was.
    const read = await this.ask();
    if (!read) return;
    // Asked after the wait, since the state may have changed while the dialog was open.
    if (wireframe.isReadonly) return display_ActionIndicator('This wireframe can no longer be changed here.');
    wireframe.applyImport(read.page);
    // The new screen may be larger than the one before.
    wireframe.editor.showBox(wireframe);
  }

  protected override get taking() {
    return this.wireframe.isBlank ? { label: 'Add the screen' } : { label: 'Replace the screen', replaced: 'The present screen' };
  }

  protected override parse(text: string): Promise<ImportedScreen> {
    // The width of the present device serves for pieces of a page; a whole page does not use it.
    return parse(text, deviceOr(this.wireframe.device).w);
  }

  protected override describe({ page, notes }: ImportedScreen): ImportPreview {
    const { nodes, device, w, h, title } = page;
    const stats = `${nodes.length} widgets · ${deviceOr(device).label} ${w} × ${h}${title ? ` · "${title}"` : ''}`;
    // A screen 390 wide counts as long when it is higher than 1170.
    return { stats, notes, isLong: h > 3 * w };
  }

  protected override draw({ page }: ImportedScreen): string {
    const { nodes, device, w, h, theme, mode, accent, font } = page;
    const look = { ...(theme && { theme }), ...(mode && { mode }), ...(accent && { accent }), ...(font && { font }) };
    // A stored address that addressNow cannot resolve is drawn as it stands.
    return render({ nodes }, { theme: look, device, w, h, addressOf: (stored) => addressNow(stored) || stored });
  }
}
