import { QZ_ImageManager } from '#common/managers.ts';
import { fileOf } from '#common/media/data-file.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** How many pictures are fetched at a time. */
const lanes = 4;

/** Copies the pictures of captured pages into the project's library. All imports of a window share one count. */
export class ClipPictures {
  done = 0;
  total = 0;

  constructor(private readonly editor: EditorController) {}

  /** What can be copied: a picture that an address holds itself, or one of another site. */
  static isForeign(source: unknown): source is string {
    if (typeof source !== 'string') return false;
    return /^data:image\/[^,]*,/.test(source) || (/^https?:\/\//.test(source) && !source.startsWith(QZ_Global.getS3CdnURL()));
  }

  /** Each source once. Answers those that are in the library now; the user hears of the others, which stay where they are. */
  async copy(sources: Iterable<string>): Promise<Map<string, QZ_Image>> {
    const waiting = [...new Set(sources)];
    const stored = new Map<string, QZ_Image>();
    const failed: string[] = [];
    const library = waiting.length > 0 ? await this.editor.use('imageController') : undefined;
    if (!library?.mayUpload()) return stored;
    this.total += waiting.length;
    this.editor.redraw();
    const work = async () => {
      for (let source = waiting.shift(); source !== undefined; source = waiting.shift()) {
        try {
          stored.set(source, (await library.storeBeside(await fileAt(source))).image);
        } catch {
          failed.push(source);
        }
        this.done++;
        if (this.done >= this.total) {
          this.done = 0;
          this.total = 0;
        }
        this.editor.redraw();
      }
    };
    await Promise.all(Array.from({ length: lanes }, work));
    tellFailed(failed);
    return stored;
  }
}

function tellFailed(failed: readonly string[]): void {
  const lost = failed.filter((source) => source.startsWith('data:')).length;
  const count = lost || failed.length;
  if (count === 0) return;
  const pictures = `${count} ${count === 1 ? 'picture' : 'pictures'}`;
  const told = lost > 0 ? 'could not be uploaded' : 'could not be copied to the library and stay linked to the page';
  display_ActionIndicator(`${pictures} ${told}`, 6000);
}

async function fileAt(source: string): Promise<File> {
  const file = source.startsWith('data:') ? fileOf(source) : await fetchPicture(source);
  const ending = file.type.replace(/^image\/|\+xml$/g, '').toLowerCase() || 'png';
  return new File([file], `webpicture-${guidGenerator().slice(0, 8)}.${ending}`, { type: file.type });
}

/** A picture of another site, which a window may not read itself. */
async function fetchPicture(url: string): Promise<Blob> {
  const { data, mimeType } = await QZ_ImageManager.downloadImageGenUI(url, 'wfclip');
  const type = mimeType.split(';')[0]?.trim().toLowerCase() ?? '';
  if (!data || !type.startsWith('image/')) throw new Error('This address holds no picture.');
  return new Blob([Uint8Array.fromBase64(data)], { type });
}
