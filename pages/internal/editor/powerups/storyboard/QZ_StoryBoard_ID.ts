import './storyboard.css';
import { shownAddress } from '#common/media/picture-address.ts';
import { viewPictures } from '#common/utils/loading.ts';
import { allItems } from '#common/utils/pasted-items.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { mergedStoryboard, storyboardForMerging } from '#contract/powerups/storyboard/merging.ts';
import {
  type EntryList,
  entryNouns,
  findFrame,
  frameOrder,
  framesWithNewIds,
  readStoryboard,
  type Storyboard,
  type StoryboardEntry,
  type StoryboardFrame,
  type StoryboardSettings,
  storyboardChanges,
  storyboardEntries,
} from '#contract/powerups/storyboard.ts';
import { mayExport } from '#editor/model/may-export.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { movable } from '#editor/model/sharing/moving-items.ts';
import { convertPrompt } from '../../components/base/GeneratingToolbar.ts';
import { holdLetters } from '../../components/base/hold-letters.ts';
import { withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { itemLists, Planning } from '../planning/Planning.ts';
import { PlanningSearch } from '../planning/PlanningSearch.ts';
import { type ImportedBoard, StoryboardDialogs } from './dialogs.ts';
import { drawStoryboard } from './draw-storyboard.ts';
import { quickFormats } from './exports/formats.ts';
import { inStore, storyboardFiles, withCoverUrls } from './files.ts';
import type { SettingsScreen } from './SettingsScreen.ts';
import type { StoryboardSection } from './sections.ts';
import { takeStory } from './story.ts';

export { QZ_StoryBoard_IDQuickSettings, QZ_StoryBoard_IDSettings } from './panels.ts';

const storyboard = {
  storyboardData: encodeDocument(readStoryboard({})),
  storyboardTheme: 'light' as 'light' | 'dark',
  autoSize: true,
  esize: { width: 1040, height: 300 },
};

export type ViewMode = 'frames' | EntryList;

/** Frames in the order of a story, with its characters and scenes. */
export class QZ_StoryBoard_ID extends withProperties(
  Planning<Storyboard, typeof storyboardChanges, StoryboardFrame>,
  storyboard,
  powerUpFont(),
) {
  override readonly kindTitle = 'Storyboard';
  override readonly kindIcon = 'presentation';
  readonly mergedTexts = ['storyboardData'] as const;
  override readonly mergedSets = [movable('frames'), ...itemLists];
  readonly changes = storyboardChanges;
  readonly generating = { noun: 'Storyboard', subject: 'storyboard', aitype: 'genstoryboard', mainList: 'scenes' };
  override readonly cardDrag = { change: 'moveframe', items: '.storyboard-card', lists: '.storyboard-cards' };
  protected override readonly opens = '.powerup-title, .storyboard-card';
  readonly writing = new FieldWriting(this);
  readonly search = new PlanningSearch(this, 'Search storyboard');
  readonly dialogs = new StoryboardDialogs(this);
  /** The ids of the selected frames; the last one that was pressed comes last. */
  selectedIds: readonly string[] = [];
  /** The frame whose cover plays. */
  playingId = '';
  /** The section of the settings that shows; nothing while the board does. */
  section: StoryboardSection | undefined;
  private loadedSettings: SettingsScreen | undefined;
  private chosenView: ViewMode = 'frames';
  /** Dialogs count from the moment they are asked for: a key that comes too early is not for the board. */
  private openDialogs = 0;

  protected read(value: unknown): Storyboard {
    return readStoryboard(value);
  }

  override withIds(value: unknown): unknown {
    return storyboardForMerging(value);
  }

  override withoutIds(value: unknown, before: unknown): unknown {
    return mergedStoryboard(value, before);
  }

  protected content(board: Storyboard): unknown {
    return drawStoryboard(this, board);
  }

  protected itemsOf(board: Storyboard) {
    return frameOrder(board).map(({ frame, scene }) => ({ item: frame, place: scene.title }));
  }

  protected override bringUpToDate(_name: string, { settings }: Storyboard): void {
    settings.theme = this.storyboardTheme;
  }

  override get hasOwnColors(): boolean {
    return this.storyboardTheme === 'dark';
  }

  /** The board is high enough for all frames, whatever else this window shows. */
  protected override measure(): ContentSize {
    if (this.viewMode !== 'frames' || this.settingsScreen || this.search.isOn) return {};
    const heightOf = (selector: string) => this.ground.querySelector<HTMLElement>(selector)?.offsetHeight ?? 0;
    return { height: Math.max(300, heightOf('.powerup-head') + heightOf('.storyboard-cards') + 24) };
  }

  override pressKey(event: KeyboardEvent): void {
    this.search.pressKey(event);
    const ids = this.selectedFrames.map(({ id }) => id);
    if (this.openDialogs > 0 || !ids.length || (event.key !== 'Delete' && event.key !== 'Backspace')) return;
    event.preventDefault();
    this.deleteFrames(ids);
  }

  override escape(): boolean {
    const wasSelected = this.selectedIds.length > 0;
    this.selectFrames([]);
    if (this.search.end() || wasSelected) return true;
    const wasInSettings = this.settingsScreen !== undefined;
    this.closeSettings();
    return wasInSettings;
  }

  override stopInteract(): void {
    this.closeSettings();
    this.search.clear();
    this.selectFrames([]);
  }

  /** The settings, which stand in place of the board. Viewers have none. */
  get settingsScreen(): SettingsScreen | undefined {
    return this.section && !this.isReadonly ? this.loadedSettings : undefined;
  }

  async openSettings(section: StoryboardSection = 'fields'): Promise<void> {
    if (this.isReadonly) return;
    const { SettingsScreen } = await import('./SettingsScreen.ts');
    this.loadedSettings ??= new SettingsScreen(this);
    this.presence.enter();
    this.selectFrames([]);
    this.goToSection(section);
  }

  closeSettings(): void {
    this.section = undefined;
    this.redraw();
  }

  goToSection(section: StoryboardSection): void {
    this.section = section;
    this.redraw();
    this.redrawNow();
    scrollTo(this.ground.querySelector(`[data-section=${section}]`));
  }

  /** The view that shows: the frames, if nobody has switched on the chosen one. */
  get viewMode(): ViewMode {
    return this.isOffered(this.chosenView) ? this.chosenView : 'frames';
  }

  setViewMode(mode: ViewMode): void {
    this.chosenView = this.isOffered(mode) ? mode : 'frames';
    this.selectFrames([]);
    this.redraw();
  }

  private isOffered(mode: ViewMode): boolean {
    const { enableCharacters, enableScenes } = this.settings?.storyboardSettings.features ?? {};
    return { frames: true, characters: enableCharacters === true, customScenes: enableScenes === true }[mode];
  }

  get settings(): StoryboardSettings | undefined {
    return this.document?.settings;
  }

  /** Only those that show: a dialog may have led into another scene, or to what the search hides. */
  get selectedFrames(): StoryboardFrame[] {
    const { document, selectedIds } = this;
    const shown = selectedIds.filter((id) => this.elementOf(id)?.hidden === false);
    return document ? shown.flatMap((id) => findFrame(document, id)?.frame ?? []) : [];
  }

  /** The panels then offer what can be done with them. */
  selectFrames(ids: readonly string[]): void {
    if (ids.join() === this.selectedIds.join()) return;
    this.selectedIds = ids;
    this.redraw();
    this.updatePanels();
  }

  /** Selects a frame beside the others, or takes it out of the selection. */
  toggleFrame(id: string): void {
    const others = this.selectedIds.filter((other) => other !== id);
    this.selectFrames(others.length < this.selectedIds.length ? others : [...others, id]);
  }

  /** Adds one behind that frame, or else behind all. */
  addFrame(after = ''): string | undefined {
    let id: string | undefined;
    QZ_ChangeManager.edit([this], () => {
      const frames = (this.document && findFrame(this.document, after)?.scene.frames) ?? [];
      const before = frames.slice(frames.findIndex((frame) => frame.id === after) + 1).map((frame) => frame.id);
      id = this.change('addframe');
      if (id && before.length > 0) this.change('moveframe', { id, before });
    });
    this.search.clear();
    this.redrawNow();
    if (id) scrollTo(this.elementOf(id));
    return id;
  }

  /** The words are the title of a new frame, behind the one that was pressed. */
  override beginWriting(event: KeyboardEvent): void {
    const pressedId = this.pressed('.storyboard-card')?.dataset.id;
    this.presence.enter();
    const id = this.addFrame(pressedId);
    if (!id) return;
    this.selectFrames([id]);
    void holdLetters(event, this.dialogs.nameFrame(id));
  }

  override copyItems(): readonly CopiedItem[] {
    return this.selectedFrames.map(({ id, title = '', sequence, comments, createdAt, ...fields }) => ({ text: title, fields, items: [] }));
  }

  override deleteItems(): void {
    this.deleteFrames(this.selectedFrames.map(({ id }) => id));
  }

  /** Behind the selected frames, or all others. */
  override pasteItems(items: readonly CopiedItem[]): void {
    const frames = allItems(items).map(({ text, fields }) => ({ ...fields, title: text }));
    this.change('addframes', { frames, after: this.selectedFrames.at(-1)?.id });
  }

  /** Deletes frames as one step, which an undo takes back. */
  deleteFrames(ids: readonly string[]): void {
    QZ_ChangeManager.edit([this], () => {
      for (const frameId of ids) this.change('deleteframe', { frameId });
    });
    this.selectFrames([]);
  }

  async openFrame(id: string): Promise<void> {
    this.selectFrames([id]);
    await this.whileOpen(this.dialogs.showFrame(id));
  }

  private async whileOpen<Answer>(dialog: Promise<Answer>): Promise<Answer> {
    this.openDialogs++;
    return dialog.finally(() => this.openDialogs--);
  }

  /** Asks for a script, and takes the frames in it as one step. */
  async openImport(): Promise<void> {
    if (this.isReadonly) return;
    const imported = await this.whileOpen(this.dialogs.importScript());
    if (!imported) return;
    if (this.isReadonly || !this.isOnCanvas) await alert('This storyboard can no longer be changed.');
    else this.importScript(imported);
  }

  /** Adds the frames of a script behind those that are there, or puts them in place of the whole board. */
  private importScript({ storyboardData, replace }: ImportedBoard): void {
    const scenes = storyboardData.scenes.map((scene) => ({ ...scene, frames: framesWithNewIds(scene.frames) }));
    const frames = scenes.flatMap(({ frames }) => frames);
    if (replace) this.change('replaceboard', { data: { ...storyboardData, scenes } });
    else this.change('addframes', { frames });
    this.closeSettings();
    this.search.clear();
    this.setViewMode('frames');
    this.redrawNow();
    if (frames[0]) scrollTo(this.elementOf(frames[0].id));
  }

  get exports(): Record<string, () => void> {
    return {
      CSV: () => this.exportStoryboard('csv'),
      JSON: () => this.exportStoryboard('json'),
      'More formats…': () => void this.openExport(),
    };
  }

  async openExport(): Promise<void> {
    if (mayExport(this.editor.projectObj)) await this.whileOpen(this.dialogs.exportBoard());
  }

  /** Exports the frames as "csv" or "json". */
  exportStoryboard(format: string): void {
    const isEmpty = this.document?.scenes[0].frames.length === 0;
    if (isEmpty) void alert('No data to export');
    else void this.exportAs(format, quickFormats);
  }

  /** Adds an entry and opens it. Whoever comes from a frame has closed its dialog by then. */
  addEntry(list: EntryList): void {
    const id = this.change('addentry', { list });
    this.setViewMode(list);
    if (id) void this.dialogs.showEntry(list, id, { isUnnamed: true });
  }

  async deleteEntry(list: EntryList, id: string): Promise<void> {
    if (await confirm(`Are you sure you want to delete this ${entryNouns[list]}?`, { danger: true }))
      this.change('deleteentry', { list, id });
  }

  /** The content without the settings. */
  override getSaidContent(): unknown {
    const { scenes = [], settings } = this.document ?? {};
    const { characters, customScenes } = settings?.storyboardSettings ?? {};
    const nameIn = (list: readonly StoryboardEntry[] = [], id?: string) => list.find((entry) => entry.id === id)?.name;
    const told = scenes.map(({ title: scene, frames }) => ({
      ...(scenes.length > 1 && { scene }),
      frames: frames.map(({ title, description, metadata, characterId, customSceneId }) => ({
        title,
        description,
        character: nameIn(characters, characterId),
        scene: nameIn(customScenes, customSceneId),
        notes: Object.values(metadata).filter(Boolean),
      })),
    }));
    return { title: settings?.boardTitle, scenes: told, characters, customScenes };
  }

  override getFileAssets(): string[] {
    return this.document ? storyboardFiles(this.document) : [];
  }

  override getStoreExportData(encodedData: string, storeTemplateID: string): string | null {
    return inStore(this.editor, this.readText(encodedData), storeTemplateID);
  }

  protected override coverCaption({ sequence }: StoryboardFrame, place = ''): string {
    return [place, `Frame ${sequence}`].filter(Boolean).join(' · ');
  }

  /** Shows the pictures of all characters or scenes, from that of this one on. */
  viewEntries(list: EntryList, id: string): void {
    const entries = this.document ? storyboardEntries(this.document, list).filter(({ image }) => image) : [];
    const pictures = entries.map(({ image = '', name = '' }) => ({ src: shownAddress(image), href: shownAddress(image), name, sub: '' }));
    void viewPictures(
      pictures,
      entries.findIndex((entry) => entry.id === id),
    );
  }

  /** What is made of it may use its pictures. */
  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    const { document } = this;
    return convertPrompt(prompt, toCompName, 'storyboard', JSON.stringify(document ? withCoverUrls(document) : {}));
  }

  protected override documentWith(answer: Record<string, unknown>): Storyboard | undefined {
    const board = this.readText(this.data);
    try {
      if (board) takeStory(board, answer);
      return board;
    } catch {
      return undefined;
    }
  }

  elementOf(id: string): HTMLElement | null {
    return this.ground.querySelector(`.storyboard-card[data-id="${CSS.escape(id)}"]`);
  }

  playCover(frameId: string): void {
    this.playingId = frameId;
    this.redraw();
  }
}

/** Only within the component: the board stays where it is. */
function scrollTo(element: HTMLElement | null): void {
  if (element) element.closest('.qz-scroll')?.scrollTo({ top: element.offsetTop - 16 });
}
