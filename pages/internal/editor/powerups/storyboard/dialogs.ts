import type { CoverType } from '#contract/powerups/planning.ts';
import type { EntryList } from '#contract/powerups/storyboard.ts';
import type { EntryOpening } from './EntrySource.ts';
import type { OpenedDialogs } from './OpenedDialogs.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';
import type { toStoryboardData } from './scripts/read-script.ts';

/** A storyboard made of a script. */
export interface ImportedBoard {
  readonly storyboardData: ReturnType<typeof toStoryboardData>;
  /** The import takes the place of all that is there. */
  readonly replace: boolean;
}

/** What opens over a storyboard. It loads when it is first needed. */
export class StoryboardDialogs {
  private loaded: OpenedDialogs | undefined;

  constructor(private readonly storyboard: QZ_StoryBoard_ID) {}

  async showFrame(id: string): Promise<void> {
    await (await this.load()).showFrame(id);
  }

  /** Opens a frame that is new: the next words are its title. It resolves once there is a field for them. */
  async nameFrame(id: string): Promise<void> {
    void (await this.load()).showFrame(id, true);
  }

  async showEntry(list: EntryList, id: string, opening?: EntryOpening): Promise<void> {
    await (await this.load()).showEntry(list, id, opening);
  }

  /** Names an entry from the settings; without an id it makes a new one. */
  async nameEntry(list: EntryList, id?: string): Promise<void> {
    await (await this.load()).showEntry(list, id, { needsName: true });
  }

  async pickFrameCover(coverType: CoverType, frameId: string): Promise<void> {
    await (await this.load()).pickFrameCover(coverType, frameId);
  }

  async pickEntryPicture(list: EntryList, id: string): Promise<void> {
    await (await this.load()).pickEntryPicture(list, id);
  }

  async importScript(): Promise<ImportedBoard | undefined> {
    const [{ ImportDialog }, { toStoryboardData }] = await Promise.all([
      import('./scripts/ImportDialog.ts'),
      import('./scripts/read-script.ts'),
    ]);
    const imported = await new ImportDialog().open();
    if (!imported) return undefined;
    const { script, replace } = imported;
    return { storyboardData: toStoryboardData(script.frames, { boardTitle: script.title }), replace };
  }

  async exportBoard(): Promise<void> {
    const { StoryboardExportDialog: ExportDialog } = await import('./exports/StoryboardExportDialog.ts');
    await new ExportDialog(() => this.storyboard.document).open();
  }

  private async load(): Promise<OpenedDialogs> {
    const { OpenedDialogs } = await import('./OpenedDialogs.ts');
    this.loaded ??= new OpenedDialogs(this.storyboard);
    return this.loaded;
  }
}
