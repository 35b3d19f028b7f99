import { tellProblem } from '#common/problems.ts';
import { viewPictures } from '#common/utils/loading.ts';
import { alert } from '#common/widgets/questions.ts';

import { type DocumentChanges, encodeDocument } from '#contract/powerups/document.ts';
import { type CoverType, neighbours, type PlannedItem } from '#contract/powerups/planning.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { PowerUp } from '../base/PowerUp.ts';
import { downloadText } from '../base/PowerUpToolbar.ts';
import { projectFolders } from '../base/project.ts';
import { coverFiles, getCoverMediaUrl, getCoverThumbnailUrl, moveCoversToStore } from './covers.ts';
import type { ShownItem } from './ItemDialog.ts';

/** What the AI needs to know of a kind. */
export interface Generating {
  /** The name that the toolbar uses: "Kanban Board". */
  readonly noun: string;
  /** The name that prompts use: "kanban". */
  readonly subject: string;
  readonly aitype: string;
  /** The list that an answer must hold. */
  readonly mainList: string;
}

/** The lists of an item to which two people may add at once, for `mergedSets`. */
export const itemLists = ['labels', 'assignees', 'comments'] as const;

type Writers<Document> = Readonly<Record<string, (document: Document) => string | Promise<string>>>;

/** A power-up whose document holds cards, tasks or events: these may have covers, and the AI can write it. */
export abstract class Planning<Document, Table extends DocumentChanges<never>, Item extends PlannedItem = PlannedItem> extends PowerUp<
  Document,
  Table
> {
  abstract readonly generating: Generating;
  /** The title of what the AI has generated, for its chat. */
  tempTitle = '';

  /** The items in their order, each with the name of what it lies in. */
  protected abstract itemsOf(document: Document): { readonly item: Item; readonly place?: string }[];

  /** The item as it is stored now, for a dialog; nothing once it is gone. */
  findItem(id: string): ShownItem<Item> | undefined {
    const items = this.isOnCanvas ? this.items : [];
    const index = items.findIndex(({ item }) => item.id === id);
    const found = items[index];
    return found && { ...found, ...neighbours(items, index) };
  }

  /** The content without the settings of how it is shown. */
  override getSaidContent(): unknown {
    const { settings, ...content } = Object(this.document);
    return { title: settings?.boardTitle, ...content };
  }

  override getLayerLabel(): string {
    return String(Object(this.document).settings?.boardTitle || this.kindTitle);
  }

  getCoverMediaUrl(_coverType: string, fileID: string): string {
    return getCoverMediaUrl(projectFolders(), fileID);
  }

  getCoverThumbnailUrl(fileID: string, coverType: string): string {
    return getCoverThumbnailUrl(projectFolders(), fileID, coverType);
  }

  /** Shows all pictures that are covers, from that of this item on; or else the one at `url`. */
  viewCovers(itemId: string, url: string, name = ''): void {
    const covered = this.items.filter(({ item }) => item.coverType === 'image' && item.coverFileID);
    const start = covered.findIndex(({ item }) => item.id === itemId);
    const pictures = covered.map(({ item, place }) => {
      const src = this.getCoverMediaUrl('image', item.coverFileID ?? '');
      return { src, href: src, name: item.title ?? '', sub: this.coverCaption(item, place) };
    });
    void (start < 0 ? viewPictures([{ src: url, href: url, name }]) : viewPictures(pictures, start));
  }

  /** What the viewer says below the title. */
  protected coverCaption(_item: Item, place = ''): string {
    return place;
  }

  /** The id of the file that the user takes from the library; nothing when they give up or take one of another type. */
  async pickCover(mediaType: CoverType): Promise<string | undefined> {
    const file = await (await this.editor.use('imageController'))?.pick('Choose a cover', mediaType);
    if (!file?.type || file.type === mediaType) return file?.id;
    await alert(`Please select a ${mediaType} file`);
    return undefined;
  }

  /** The files of the project that the document uses. */
  getFileAssets(): string[] {
    return coverFiles(this.items.map(({ item }) => item));
  }

  /** The document for a template of the store; null when it stays as it is. */
  getStoreExportData(encodedData: string, storeTemplateID: string): string | null {
    const document = this.readText(encodedData);
    const items = document ? this.itemsOf(document).map(({ item }) => item) : [];
    return moveCoversToStore(items, storeTemplateID) ? encodeDocument(document) : null;
  }

  async generateAI(prompt: string): Promise<void> {
    await aiSource()?.generateAIComp({ prompt }, this.eid, this.NAME).catch(tellProblem);
  }

  protected override get subject(): string {
    return this.generating.subject;
  }

  protected override takeGenerated(answer: Record<string, unknown>): boolean {
    const { mainList } = this.generating;
    const document = answer[mainList] ? this.documentWith(answer) : undefined;
    if (!document) return false;
    this.tempTitle = String(Object(answer.settings).boardTitle ?? '');
    this.storeDocument(document);
    return true;
  }

  /** The document once it has taken an answer; nothing for one that is none. */
  protected documentWith(answer: Record<string, unknown>): Document | undefined {
    const settings = { ...Object(this.document).settings, ...Object(answer.settings) };
    return this.readText(encodeDocument({ ...answer, settings }));
  }

  /** Downloads the document as the writer of that format puts it; the format is the ending of the file's name. */
  protected async exportAs(format: string, writers: Writers<Document>, whenEmpty = 'No data to export'): Promise<void> {
    const { document, generating } = this;
    const write = Object.hasOwn(writers, format) ? writers[format] : undefined;
    if (!document) console.warn(`Error parsing ${generating.subject} data for export`);
    else if (!Object(document)[generating.mainList]?.length) await alert(whenEmpty);
    else if (write) downloadText(await write(document), `${generating.subject}_export.${format}`);
  }

  /** What is selected within it decides what they offer. */
  protected updatePanels(): void {
    this.editor.updateQuickSettings();
    this.editor.updateFullSettings();
  }

  private get items() {
    return this.document ? this.itemsOf(this.document) : [];
  }
}
