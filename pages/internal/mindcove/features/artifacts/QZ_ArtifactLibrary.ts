import { tellProblem } from '#common/problems.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { confirm } from '#common/widgets/questions.ts';
import { type ArtifactEntry, artifactCategories } from '#contract/artifact-library.ts';
import type { ArtifactDetails } from '#contract/rooms/artifact-library.ts';
import { matchesSearch } from '#contract/search.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import { PagedListing } from '#subjects/workspaces/PagedListing.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { OverlayOptions } from './ArtifactOverlay.ts';
import { libraryMenu } from './library-view.ts';

const PAGE_SIZE = 24;

export interface ArtifactQuery {
  readonly team?: boolean;
  readonly sort?: 'popular' | 'new' | 'name';
  readonly category?: string;
}

export interface InstallOptions {
  readonly x?: number;
  readonly y?: number;
  /** The state that the application begins with. */
  initialState?(tile: QZ_Artifact_ID): Readonly<Record<string, unknown>>;
  onPlaced?(tile: QZ_Artifact_ID): unknown;
}

const missing = 'Artifact not found';

/** The applications that others have published, and what a board does with them. */
export class QZ_ArtifactLibrary extends PagedListing<ArtifactEntry> {
  query: ArtifactQuery = {};
  /** The categories that hold something, once the service has said so. */
  filled: readonly string[] | undefined;
  /** Draws the menu that shows the listing. */
  drawAgain: () => void = () => {};
  /** The tile that takes what is picked next. */
  pickerComp: QZ_Artifact_ID | null = null;
  /** A cover, for whichever entry. */
  private isDrawing = false;
  /** The artifacts that were asked for one by one. */
  private readonly known = new Map<string, Promise<ArtifactEntry | undefined>>();

  constructor(readonly editor: BoardController) {
    super(() => this.drawAgain());
  }

  /** Nothing in a file of this machine: the service keeps them. */
  private async call(data: object, calltype: string) {
    if (!qz_main.rtc) throw new Error('There is no connection to the service.');
    return qz_main.rtc.artifactLibraryCall(data, calltype);
  }

  setQuery(query: ArtifactQuery): void {
    if (JSON.stringify(query) === JSON.stringify(this.query) && this.pages > 0) return;
    this.query = query;
    void this.restart();
  }

  protected async fetchPage(): Promise<{ items: ArtifactEntry[]; isLast: boolean }> {
    const { team, sort = 'popular', category = '' } = this.query;
    const search = this.searchText;
    const words = search.toLowerCase();
    const searchCats = words ? artifactCategories.filter(({ l }) => matchesSearch(l, words)).map(({ v }) => v) : [];
    const asked = { tab: team ? 'team' : 'all', limit: PAGE_SIZE, offset: this.startIndex, sort, category };
    const { artifacts = [], categories } = await this.call({ ...asked, ...(search && { search, searchCats }) }, 'list');
    this.filled = categories ?? this.filled;
    return { items: [...artifacts], isLast: artifacts.length < PAGE_SIZE };
  }

  findItem(id: string): ArtifactEntry | undefined {
    return this.items.find((item) => item.id === id);
  }

  /** Asked for once, however many wait for it. */
  getById(id: string): Promise<ArtifactEntry | undefined> {
    const held = this.findItem(id);
    if (held) return Promise.resolve(held);
    const asked =
      this.known.get(id) ??
      this.call({ artifactId: id }, 'get').then(
        ({ artifact }) => artifact,
        () => undefined,
      );
    this.known.set(id, asked);
    // The next one asks again: it may have another version by then.
    void asked.finally(() => this.known.delete(id));
    return asked;
  }

  /** Puts it onto the board, or into the tile that has asked for one. */
  async install(id: string, at?: { readonly x: number; readonly y: number }): Promise<void> {
    const { pickerComp } = this;
    this.pickerComp = null;
    const entry = this.findItem(id);
    if (!entry) return display_ActionIndicator(missing);
    if (pickerComp) await this.loadInto(pickerComp, entry);
    else await this.place(entry, { ...at });
  }

  async installById(id: string, options: InstallOptions = {}): Promise<void> {
    if (!id || qz_main.FILEMODE) return;
    const entry = await this.getById(id);
    if (entry) await this.place(entry, options);
    else display_ActionIndicator(missing);
  }

  /** Up to three that may be what the words ask for. None where the library does not answer. */
  async suggest(brief: string): Promise<readonly ArtifactEntry[]> {
    const { artifacts = [] } = await this.call({ tab: 'all', limit: 100, offset: 0 }, 'list').catch(() => ({ artifacts: [] }));
    return matchingArtifacts(artifacts, brief).slice(0, 3);
  }

  clearPickTarget(): void {
    this.pickerComp = null;
  }

  /** The next one that is picked goes into this tile. */
  pickFor(tile: QZ_Artifact_ID): void {
    this.pickerComp = tile;
    void this.editor.use('topbarController').then((topbar) => topbar?.openArtifacts());
  }

  private async place(entry: ArtifactEntry, { x, y, initialState, onPlaced }: InstallOptions): Promise<void> {
    const { editor } = this;
    const esize = { width: entry.width + 2, height: entry.height + 30 };
    const { x: left, y: top } = editor.viewCenter;
    const at = { x: Math.round(x ?? left - esize.width / 2), y: Math.round(y ?? top - esize.height / 2) };
    const tile = (await editor.newComponent('QZ_Artifact_ID')) as QZ_Artifact_ID | null;
    if (!tile || !editor.rights.mayAdd) return;
    tile.fillFromLibrary(entry, initialState?.(tile));
    editor.placeComponent(tile, at);
    this.count(entry);
    if (onPlaced) onPlaced(tile);
    // What was dropped lies where the user looks.
    else if (x === undefined) editor.flyToComp(tile);
  }

  private async loadInto(tile: QZ_Artifact_ID, entry: ArtifactEntry): Promise<void> {
    const text = `Load '${entry.name}' into this tile? The app currently in the tile will be replaced, and its shared data (votes, entries, anything collaborators added) will be cleared for everyone on the board. You can undo this.`;
    if (tile.getDataObj().pointer.entry && !(await confirm(text, { action: 'Load' }))) return;
    if (!tile.onPage) return;
    tile.applyLibraryArtifact(entry);
    display_ActionIndicator(`'${entry.name}' loaded from the library`);
    this.count(entry);
  }

  private count({ id }: ArtifactEntry): void {
    const { rtc } = qz_main;
    // Nobody waits for an answer.
    void rtc?.deliver('artifactlibrary', { calltype: 'incrementInstall', data: { artifactId: id } });
  }

  async deleteEntry({ id, name, scope }: ArtifactEntry): Promise<void> {
    const after =
      scope === 'team'
        ? 'Boards where teammates already added it will no longer be able to load it.'
        : 'Boards that already installed it keep working.';
    if (!(await confirm(`Remove '${name}' from the library?`, { detail: after, action: 'Remove', danger: true }))) return;
    await this.call({ artifactId: id }, 'delete').then(() => this.restart(), tellProblem);
  }

  /** Has the picture of a card drawn, one at a time. Nothing where it refuses, which the user reads. */
  async generateSplash(id: string, look: string, sourceImage: string): Promise<ArtifactEntry | undefined> {
    const entry = this.findItem(id);
    const refusal =
      (this.isDrawing && 'A cover is already being drawn') ||
      (!entry && missing) ||
      (entry?.scope !== 'public' && 'Store covers are for public gallery entries');
    if (refusal) {
      display_ActionIndicator(refusal);
      return undefined;
    }
    this.isDrawing = true;
    try {
      const { artifact } = await this.call({ artifactId: id, look, sourceImage }, 'gensplash');
      this.renew(artifact);
      return artifact;
    } finally {
      this.isDrawing = false;
    }
  }

  /** Has the AI write what the card says. */
  writeCard(data: object): Promise<{ readonly description?: string; readonly tags?: readonly string[] }> {
    return this.call(data, 'genmeta');
  }

  /** Publishes an artifact; without a source only its details change. */
  async publish(details: ArtifactDetails, artifactId: string | undefined, source?: object): Promise<ArtifactEntry | undefined> {
    const { artifact } = await this.call({ details, ...(artifactId && { artifactId }), ...source }, source ? 'publish' : 'save');
    this.renew(artifact);
    if (source && this.pages > 0) void this.fetchAgain();
    return artifact;
  }

  private renew(entry: ArtifactEntry | undefined): void {
    if (entry) this.items = this.items.map((item) => (item.id === entry.id ? entry : item));
    this.drawAgain();
  }

  /** Publishes the application of a tile. One that was made from another's updates that, where the user may. */
  async openPublish(tile: QZ_Artifact_ID): Promise<void> {
    const { pointer } = tile.getDataObj();
    if (!pointer.entry) return display_ActionIndicator('Generate the artifact first, then publish');
    if (pointer.source === 'library')
      return display_ActionIndicator('This artifact is installed from the library — modify it with AI first to make it yours');
    const first = pointer.forkedFrom ? await this.getById(pointer.forkedFrom) : undefined;
    const { openPublishDialog } = await import('./publish-dialog.ts');
    await openPublishDialog(this, { tile, ...(first?.canEdit && { entry: first }) });
  }

  async openEdit(entry: ArtifactEntry): Promise<void> {
    await (await import('./publish-dialog.ts')).openPublishDialog(this, { entry });
  }

  /** Runs one over the board, without a tile. */
  async openOver(options: OverlayOptions): Promise<void> {
    const { editor } = this;
    if (qz_main.FILEMODE || !editor.EDITOR) return;
    const failed = "Couldn't open the editor. Try again.";
    try {
      const [{ ArtifactOverlay }, entry] = await Promise.all([import('./ArtifactOverlay.ts'), this.getById(options.libId)]);
      if (entry?.version && entry.token) await ArtifactOverlay.open(editor, entry, options);
      else display_ActionIndicator(failed);
    } catch (error) {
      console.error('Image Editor failed to load', error);
      display_ActionIndicator(failed);
    }
  }

  /** Puts one in the place of a component: one step. */
  async replace(component: QZ_Component, id: string, initialState: Readonly<Record<string, unknown>>): Promise<void> {
    const { editor } = this;
    const entry = qz_main.FILEMODE ? undefined : await this.getById(id);
    const tile = entry && ((await editor.newComponent('QZ_Artifact_ID')) as QZ_Artifact_ID | null);
    if (!entry || !tile) return display_ActionIndicator(missing);
    if (!component.onPage || !editor.rights.mayAdd) return;
    tile.fillFromLibrary(entry, initialState);
    editor.clearSelection();
    QZ_ChangeManager.edit([tile], () => {
      editor.loadNewComponent(tile, component.x + tile.width / 2, component.y + tile.height / 2);
      editor.removeComponent(component);
    });
    editor.selectItems([tile]);
    this.count(entry);
  }

  drawMenu(...given: Parameters<typeof libraryMenu> extends [unknown, ...infer Rest] ? Rest : never): unknown {
    return libraryMenu(this, ...given);
  }
}

/** Finds artifacts by the words that they share with a wish, the best first. "lotteries" finds a lottery. */
export function matchingArtifacts(entries: readonly ArtifactEntry[], brief: string): readonly ArtifactEntry[] {
  const stems = (text: string) => new Set((text.toLowerCase().match(/\p{L}{4,}/gu) ?? []).map((word) => word.slice(0, 5)));
  const asked = [...stems(brief)].filter((stem) => !tooCommon.has(stem));
  const scores = entries.map((entry) => {
    const [names, rest] = [stems(`${entry.name} ${entry.tags.join(' ')}`), stems(entry.description)];
    return { entry, score: asked.reduce((sum, stem) => sum + (names.has(stem) ? 2 : rest.has(stem) ? 1 : 0), 0) };
  });
  return scores
    .filter(({ score }) => score >= 2)
    .sort((one, other) => other.score - one.score)
    .map(({ entry }) => entry);
}

/** What nearly every wish has. */
const tooCommon = new Set([
  'artif',
  'team',
  'build',
  'creat',
  'make',
  'small',
  'simpl',
  'inter',
  'that',
  'with',
  'together',
  'our',
  'give',
  'need',
]);

declare global {
  interface QZ_Main {
    artifactLibrary?: QZ_ArtifactLibrary;
  }
}
