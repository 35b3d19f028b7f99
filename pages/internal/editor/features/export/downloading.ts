import { tellProblem } from '#common/problems.ts';
import { fetchFromService } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import type { ExportController } from './ExportController.ts';
import type { ExportResult } from './ExportState.ts';

/** A build of the store may write no file but the very one that the user has named. */
const needsEnding: Record<string, string> = {
  png: 'Type image name with .png extension. \n\nExample:  somename.png ',
  zip: 'Type export archive name with .zip extension. \n\nExample:  somename.zip ',
};

/** Results reach the user: as downloads, or for a local project as files of their choice. */
export const downloadingOperations = {
  offer(result: ExportResult): void {
    const { source, extension } = result;
    const picture = () => (typeof source === 'string' ? source : URL.createObjectURL(source));
    this.show({ name: 'download', result, preview: extension === 'png' ? picture() : '' });
  },

  /** The name of an exported file, without its extension. */
  fileName(name?: string, fallback = 'Untitled'): string {
    if (this.isWholeBoard && (name ?? this.editor.page?.pageName) === this.editor.page?.pageName)
      return sanitizeFilename(this.title, fallback);
    const page = name ?? this.editor.page?.pageName;
    return sanitizeFilename(page === '' ? this.title : `${this.title}-${page}`, fallback);
  },

  /** What a click on a download button does: with an address for that, otherwise for the result that the dialog shows. */
  async downloadImage(event: Event, address?: string): Promise<void> {
    event.preventDefault();
    const button = (event.currentTarget ?? event.target) as HTMLButtonElement;
    const given = address ?? button.getAttribute('href');
    const lastName = given?.split('?')[0]?.split('/').at(-1);
    const shown = this.screen.name === 'download' ? this.screen.result : undefined;
    const result = given ? { source: given, extension: /\.([^.]*)$/.exec(lastName ?? '')?.[1] ?? '', name: undefined } : shown;
    if (button.disabled || !result) return;
    this.setDownloadBtnLabel(button, 'Downloading...');
    button.disabled = true;
    try {
      const name = this.fileName(result.name, lastName) + (result.extension && `.${result.extension}`);
      downloadWithNotice(await contentOf(result.source), name);
    } catch (error) {
      console.error('Error downloading image:', error);
      tellProblem(error);
    }
    this.setDownloadBtnLabel(button, 'Download');
    button.disabled = false;
  },

  /** Changes the words of a button, but not its icon. */
  setDownloadBtnLabel(button: HTMLElement, label: string): void {
    const [first, ...others] = [...button.childNodes].filter((node) => node instanceof Text);
    if (button.childElementCount === 0) button.textContent = label;
    else if (first) first.data = ` ${label}`;
    else button.append(` ${label}`);
    for (const text of others) text.data = '';
  },

  /** What is exported from a local project goes where its user says; from any other it is downloaded. */
  get asksForPath(): boolean {
    return qz_main.FILEMODE ?? false;
  },

  /** Nothing when the user cancels. */
  async askPath(extension: string, defaultPath = `Untitled.${extension}`): Promise<string | undefined> {
    const ending = `.${extension}`;
    const filters = [{ name: ending, extensions: [extension] }];
    const path = await shell.showSaveDialog({ defaultPath, message: `Enter file name with ${ending} extension`, filters });
    if (!path || path.toLowerCase().endsWith(ending)) return path;
    const refusal = QZ_ISMAS && needsEnding[extension];
    if (refusal) await alert(refusal);
    // The dialog asks before it replaces a file, so it must see the whole name.
    return this.askPath(extension, path + ending);
  },

  async saveAs(path: string, source: Blob | string): Promise<undefined> {
    await shell.saveExport(path, new Uint8Array(await (await contentOf(source)).arrayBuffer()));
    display_ActionIndicator(`Saved as ${path.replace(/^.*[/\\]/, '')}`);
  },
} satisfies ThisType<ExportController>;

async function contentOf(source: Blob | string): Promise<Blob> {
  if (typeof source !== 'string') return source;
  const response = await fetchFromService(source);
  if (!response.ok) throw new Error('The file is no longer there. Export it again.');
  return response.blob();
}
