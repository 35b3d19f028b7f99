/*
 * Turns the page or the selection into a prompt for a coding tool and copies it. PromptExport
 * checks whether exporting is allowed, then makes a fresh DesignPrompt, whose dialog goes from
 * input to loading to copy and not back. The design is written down when the dialog opens, while
 * picture, upload and style guide wait for the button that prepares the prompt. The results are
 * kept in fields, so that a press on a tool can build and copy the text without waiting. A step
 * that fails is logged, and the prompt does without its piece.
 */
import './prompt-export.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { isLibraryID, pictureAddress } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { uploadFile } from '#common/remote.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { switchBox, textArea } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { Sheet } from '#contract/main/sheets.ts';
import { promptPicturePath } from '#contract/prompt-pictures.ts';
import { formProperty } from '#subjects/store/form.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { drawSheetPicture, pictureFile, prepareDrawing } from '../../canvas/sheets/draw-sheet.ts';
import { backgroundOf, itemsSheet, pageSheet } from '../../canvas/sheets/sheets.ts';
import { writeLibrary } from '../../model/saved/copy-document.ts';
import { type CodingToolKey, codingTools, promptFor } from './coding-tools.ts';
import { aggressiveReduceXML, extractImageUrls, fixXML, reduceXMLTokens } from './design-xml.ts';

/** Hands the page, or what is selected of it, to a coding tool as a prompt. */
export class PromptExport {
  constructor(private readonly editor: EditorController) {}

  /** Each opening begins anew, whatever an earlier one still prepares. */
  async openModal(): Promise<void> {
    const { editor } = this;
    // The flags come first, so that the export controller is not asked for where they already
    // forbid it. If there is no such controller, that counts as a no.
    if (qz_main.RENDER || qz_main.PUBLIC || !editor.EDITOR || !(await editor.use('exportController'))?.mayExport()) return;
    await new DesignPrompt(editor).open();
  }
}

/**
 * Holds the state of one opening: choices, texts, picture and key. Two openings share none of it,
 * so an upload that is still running cannot change a later dialog.
 */
class DesignPrompt {
  private screen: 'input' | 'loading' | 'copy' = 'input';
  private readonly choice = { includeDesignContext: true, includeScreenshot: true, includeStyleGuide: false, custom: '' };
  private cachedRawXML = '';
  private cachedDesignContextXML = '';
  /** What the picture shows: the design as it was when the dialog opened. */
  private sheet: Promise<Sheet | undefined> = Promise.resolve(undefined);
  private picture: Blob | undefined;
  /**
   * Stays empty until the upload has succeeded. That emptiness tells copyForTool and promptFor
   * that the picture has to be attached by hand.
   */
  private cachedScreenshotUrl = '';
  private styleGuide = '';
  /** The pictures of the project that it uses. */
  private readonly images = new Set<string>();
  /** Names the pictures at the service. Nobody can guess it. */
  private readonly key = crypto.randomUUID();

  constructor(private readonly editor: EditorController) {}

  async open(): Promise<void> {
    // Has to come before the dialog, so that the prompt describes the design as it was at the
    // opening.
    this.extractDesignContext();
    prepareDrawing(this.editor);
    await openDialog({
      title: 'Copy as a prompt',
      width: 560,
      body: (dialog) => html`<div class="prompt-export" id="qzAICopyModal">${this.draw(dialog)}</div>`,
      footer: (dialog) => this.foot(dialog),
    });
  }

  /** The selection, or the page where nothing is selected. It stays what it was then. */
  private extractDesignContext(): void {
    const { page, selectedItems } = this.editor;
    if (!page) return;
    const items = this.editor.withContents(selectedItems);
    try {
      this.cachedRawXML = items.length > 0 ? writeLibrary(items, page) : page.formXML();
      // Has a side effect: addressOf collects the project's pictures in images while it replaces
      // their ids. doExport and the upload read that set later.
      this.cachedDesignContextXML = reduceXMLTokens(fixXML(this.cachedRawXML, (id) => this.addressOf(id)));
      const background = backgroundOf(page);
      this.sheet = items.length > 0 ? Promise.resolve({ ...itemsSheet(items, page), background }) : pageSheet(this.editor, page);
      // Nobody awaits the sheet until the prompt is prepared, so a failure before that would be
      // reported as an unhandled rejection. The field keeps the original promise, and
      // generateScreenshot still meets the error.
      this.sheet.catch(() => {});
    } catch (error) {
      console.error('AI Copy: Error extracting design context', error);
      // Being empty, it makes doExport try once more if the structure is wanted.
      this.cachedDesignContextXML = '';
    }
  }

  /** Pictures of the project lie beside that of the design, where no login is needed. */
  private addressOf(id: string): string {
    // In file mode nothing is uploaded, and what is no library id is not the project's own, so
    // both keep their usual address.
    if (!isLibraryID(id) || qz_main.FILEMODE) return pictureAddress(id);
    this.images.add(id);
    return this.openAddress(id);
  }

  /**
   * The address is put together before anything is uploaded. It holds only if the service stores
   * the files under the same key, which is why generateScreenshot sends that along.
   */
  private openAddress = (name: string) => `${QZ_Global.getS3URL()}${promptPicturePath}/${this.key}/${name}`;

  private async doExport(dialog: Dialog<void>): Promise<void> {
    const { includeScreenshot, includeStyleGuide, includeDesignContext } = this.choice;
    if (includeDesignContext && !this.cachedDesignContextXML) this.extractDesignContext();
    this.screen = 'loading';
    dialog.redraw();
    if (includeStyleGuide) this.styleGuide = await this.getStyleGuide();
    // The pictures that the structure names are stored with that of the design.
    const needsImages = includeDesignContext && this.images.size > 0;
    // Runs for the pictures in the structure even when the picture itself is switched off, because
    // they are sent with its upload. The prompt then lists them without showing the design, as
    // hasPicture also asks for includeScreenshot.
    if ((includeScreenshot || needsImages) && !this.picture) await this.generateScreenshot();
    this.screen = 'copy';
    dialog.redraw();
  }

  private async getStyleGuide(): Promise<string> {
    try {
      return (await this.editor.use('specsController'))?.markdown ?? '';
    } catch (error) {
      // A missing style guide does not stop the export; its section is left out of the prompt.
      console.error('AI Copy: Error extracting style guide', error);
      return '';
    }
  }

  /** Draws the picture, and uploads it for tools that fetch it. Without the service the user can still attach it. */
  private async generateScreenshot(): Promise<void> {
    try {
      const sheet = await this.sheet;
      if (sheet) this.picture = pictureFile(await drawSheetPicture(this.editor, sheet, 2));
    } catch (error) {
      console.error('AI Copy: Error making the picture', error);
    }
    const { picture, editor } = this;
    // Without a picture there is no upload, not even for the pictures of the project. Their
    // addresses in the structure then lead nowhere new, and cachedScreenshotUrl stays empty.
    if (!picture || qz_main.FILEMODE || !editor.projectObj) return;
    // The ids go as one text, parted by commas.
    const fields = { project: editor.projectObj.id ?? '', key: this.key, images: [...this.images].join() };
    // The catch settles a failed upload here, so doExport still reaches the copy screen and its
    // buttons.
    await uploadFile(promptPicturePath, fields, new File([picture], 'design.png', { type: 'image/png' }))
      .then(() => {
        this.cachedScreenshotUrl = this.openAddress('design.png');
      })
      .catch((error) => console.error('AI Copy: Error storing the picture', error));
  }

  private downloadScreenshot(): void {
    // The button shows whenever the picture was chosen, also when drawing it failed, so there may
    // be nothing to download.
    if (this.picture) downloadWithNotice(this.picture, 'wireframe.png');
    else display_ActionIndicator('No image available');
  }

  /** Runs in the press itself, without which a browser gives no clipboard. */
  private copyForTool(tool: CodingToolKey): void {
    const { choice, cachedDesignContextXML: xml, picture, cachedScreenshotUrl, styleGuide } = this;
    // With the structure switched off, the short version is made from the empty text as well. The
    // list of pictures still comes from the full XML.
    const context = choice.includeDesignContext ? xml : '';
    const text = promptFor(tool, {
      custom: choice.custom,
      context,
      shortContext: aggressiveReduceXML(context),
      styleGuide,
      images: extractImageUrls(xml),
      hasPicture: choice.includeScreenshot && picture !== undefined,
      pictureAddress: cachedScreenshotUrl,
    });
    // Cursor with a stored picture needs no hint, since it opens the address. Lovable gets the
    // hint, and so does Cursor when the upload failed.
    const needsPicture = choice.includeScreenshot && picture && !(codingTools[tool].isHere && cachedScreenshotUrl);
    const said = `Copied for ${codingTools[tool].label}${needsPicture ? '. Attach the picture too' : ''}`;
    void copyText(text, said, 4000);
  }

  private draw(dialog: Dialog<void>): unknown {
    if (this.screen === 'loading') return busyLine('Preparing the prompt');
    return this.screen === 'input' ? this.inputScreen(dialog) : this.copyScreen();
  }

  private inputScreen(dialog: Dialog<void>): TemplateResult {
    const { choice } = this;
    // Ties a control to one field of choice and redraws at each change.
    const field = <Name extends keyof typeof choice>(name: Name) => formProperty(choice, name, () => dialog.redraw());
    const what = this.editor.selectedItems.length > 0 ? 'what is selected' : 'this page';
    return html`<p class="qz-quiet">A coding tool gets ${what} as a prompt that you paste there.</p>
      ${switchBox('Structure: what there is, and where', field('includeDesignContext'), { id: 'qzAICopyIncludeContext' })}
      ${switchBox('Picture', field('includeScreenshot'), { id: 'qzAICopyIncludeScreenshot' })}
      ${switchBox('Style guide of the page', field('includeStyleGuide'), { id: 'qzAICopyIncludeStyleGuide' })}
      ${textArea('What else to mind', field('custom'), { id: 'qzAICopyCustomPrompt', rows: 3, placeholder: 'Such as “The form checks the address while one types”' })}`;
  }

  private copyScreen(): TemplateResult {
    // The buttons follow the entries of codingTools in their order, so a tool added there appears
    // here by itself.
    const button = (key: CodingToolKey) =>
      html`<button class="qz-btn is-large" id=${codingTools[key].id} @click=${() => this.copyForTool(key)}>${icon('copy')}${codingTools[key].label}</button>`;
    const attach = html`<p class="qz-quiet">Tools on this machine open the picture by themselves. In the others, attach it to the message.</p>
      <button class="qz-btn" id="qzAICopyDownloadImage" @click=${() => this.downloadScreenshot()}>${icon('download')}Download the picture</button>`;
    return html`<p>Copy the prompt for:</p>
      <div class="prompt-export-tools">${(Object.keys(codingTools) as CodingToolKey[]).map(button)}</div>
      ${this.choice.includeScreenshot ? attach : nothing}`;
  }

  private foot(dialog: Dialog<void>): unknown {
    // No button while loading, so the export cannot be started twice.
    if (this.screen === 'loading') return nothing;
    if (this.screen === 'copy') return html`<button class="qz-btn is-main is-large" @click=${() => dialog.close()}>Done</button>`;
    return html`<button class="qz-btn is-main is-large" id="qzAICopyExportBtn" @click=${() => this.doExport(dialog)}>Prepare the prompt</button>`;
  }
}

declare global {
  interface QZ_Main {
    promptExport?: PromptExport;
  }
}
