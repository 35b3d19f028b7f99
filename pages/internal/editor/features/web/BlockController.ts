/*
 * Puts HTML into a custom block in three ways: through a code dialog, through an editor in place,
 * and from a gallery of samples. Opening the code dialog or the gallery first stops the editing in
 * place, so that what was typed there is stored before the block is read or replaced. The paths
 * are linked: picking an image returns to the code dialog, and the gallery can lead there too.
 * After an image or a sample is chosen, the block is asked whether it may still change, since
 * rights or the page can alter while a dialog is open.
 */
import './blocks.css';
import { html } from 'lit';
import { pictureAddress } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { blockFrame, fillBlockFrame, storedText } from '../../components/web/block-frame.ts';
import type { QZ_BYOC } from '../../components/web/QZ_BYOC.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { editCode } from './code-dialog.ts';
import { QZ_ContentEditor } from './QZ_ContentEditor.ts';

interface Sample {
  /** The name of its folder. */
  readonly id: string;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly markup: string;
}

const samplesFolder = '/images/data/byoc/';

/** The ways in which HTML gets into a block: as code, in place, and as a sample. */
export class BlockController {
  readonly contentEditor: QZ_ContentEditor;
  /**
   * Filled by the first loading that succeeds and then kept for later openings of the gallery.
   */
  private samples?: readonly Sample[];

  constructor(private readonly editor: EditorController) {
    this.contentEditor = new QZ_ContentEditor(editor);
  }

  async openBYOCeditor(block: QZ_BYOC): Promise<void> {
    this.contentEditor.stopEditor();
    const ending = await editCode(block);
    if (!ending) return;
    display_ActionIndicator('HTML code saved successfully');
    // With 'save' the user is done with the block. The other ending, 'pick', has saved the code as
    // well, but the block stays selected while an image is chosen.
    if (ending === 'save') this.editor.clearSelection();
    else await this.pickImageBYOC(block);
  }

  /** Copies the address of a picture, and goes back to the code. */
  private async pickImageBYOC(block: QZ_BYOC): Promise<void> {
    const image = await (await this.editor.use('imageController'))?.pickInPanel('Select image to copy its link');
    if (!image) return;
    await copyText(pictureAddress(image.id));
    if (block.mayStillChange()) await this.openBYOCeditor(block);
  }

  async openSamples(block: QZ_BYOC): Promise<void> {
    this.contentEditor.stopEditor();
    // A failed loading becomes undefined, so nothing is remembered and the next opening fetches
    // again.
    this.samples ??= await loadSamples().catch(() => undefined);
    const { samples } = this;
    if (!samples) return alert('The samples could not be loaded. Try again.');
    const { family } = block.content;
    const chosen = await openDialog<Sample | 'code'>({
      title: 'HTML samples',
      width: 880,
      body: (dialog) =>
        html`<div class="block-samples">${samples.map((sample) => sampleCard(sample, family, () => dialog.close(sample)))}</div>`,
      footer: (dialog) => html`<button class="qz-btn" @click=${() => dialog.close('code')}>Write my own HTML</button>`,
    });
    // Closing the gallery without a choice gives no value, and the block stays as it is.
    if (!chosen || !block.mayStillChange()) return;
    if (chosen === 'code') return this.openBYOCeditor(block);
    const { markup, width, height } = chosen;
    // Text, version and size are set inside one edit, so that the sample's markup does not stand
    // in a block of the old size.
    QZ_ChangeManager.edit([block], () =>
      Object.assign(block, { text: storedText(markup), tailwindVersion: '3', esize: { width, height } }),
    );
    this.editor.resizePage();
  }
}

/**
 * Reads the list first, then the markup of all samples at once. The order of the list is kept, and
 * one failing file makes the whole loading fail.
 */
async function loadSamples(): Promise<Sample[]> {
  const read = async (path: string) => {
    const response = await fetch(samplesFolder + path);
    // fetch() also resolves for an answer such as 404, whose body would otherwise be taken for a
    // sample.
    if (!response.ok) throw new Error(`${path} is missing`);
    return response.text();
  };
  const listed: Omit<Sample, 'markup'>[] = JSON.parse(await read('components.json'));
  return Promise.all(listed.map(async (sample) => ({ ...sample, markup: await read(`${sample.id}/index.html`) })));
}

function sampleCard({ name, width, height, markup }: Sample, family: string, choose: () => void): unknown {
  const fill = ({ target }: Event) => fillBlockFrame(target as HTMLIFrameElement, { markup, hasUtilities: true, family });
  // The smaller factor wins, so the sample fits into 172 by 124 pixels in both directions. One of
  // 344 by 200 gets min(0.5, 0.62) = 0.5 and is shown at 172 by 100.
  const size = `width: ${width}px; height: ${height}px; scale: ${Math.min(172 / width, 124 / height)}`;
  return html`<button @click=${choose}>
    <span class="block-sample" aria-hidden="true"><span style=${size}>${blockFrame(fill)}</span></span>${name}
  </button>`;
}

declare global {
  interface QZ_Main {
    byocController?: BlockController;
  }
}
