import { isLetter } from '#common/utils/key-name.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { elementAt } from '../base/places.ts';
import './journey.css';
import { confirm } from '#common/widgets/questions.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { assetPath } from '#contract/artwork.ts';
import {
  cellMarkup,
  type Journey,
  type JourneyIcon,
  journeyChanges,
  journeyForMerging,
  journeyForm,
  journeyFromMerged,
  newJourney,
  readJourney,
} from '#contract/powerups/journey.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { holdLetters } from '../../components/base/hold-letters.ts';
import { border, corners, fill, shadow, withProperties } from '../../components/base/kind.ts';
import { loadedSvg, loadSvg, type SvgFile } from '../../components/base/svg-file.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { type ContentSize, PowerUp, powerUpFont } from '../base/PowerUp.ts';
import { iconPath, picturesInStore } from '../base/pictures.ts';
import { addSections, addStages } from './add-list.ts';
import { cellWords } from './cell-words.ts';
import { copyCell, markupOf, writeCell } from './copied-cells.ts';
import { drawJourney } from './draw-journey.ts';
import type { JourneyPanel } from './JourneyPanel.ts';
import type { TemplateName } from './journey-template-names.ts';
import { journeyFiles } from './pictures.ts';
import { isSamePlace, type JourneyPlace, journeyPlaceOf } from './places.ts';
import { readJourneyAnswer } from './read-journey-answer.ts';

export { QZ_CustomerJourney_IDQuickSettings, QZ_CustomerJourney_IDSettings } from './panels.ts';

const lowest = 450;

const journey = {
  cjmtext: '',
  autoSize: true,
  fontColor: '#333333',
  ...fill(),
  ...shadow(),
  ...border({ borderColor: '#d9dedc' }),
  ...corners(),
  esize: { width: 800, height: lowest },
};

/** A table of what happens in each stage of a journey, and how it feels. */
export class QZ_CustomerJourney_ID extends withProperties(PowerUp<Journey, typeof journeyChanges>, journey, powerUpFont()) {
  override readonly takesLetters = true;
  override readonly kindTitle = 'Customer journey';
  override readonly kindIcon = 'route';
  readonly mergedTexts = ['cjmtext'] as const;
  readonly STORE_EXPORT_DATA_PROP = 'cjmtext';
  readonly changes = journeyChanges;
  protected override readonly form = journeyForm;
  readonly generating = {
    noun: 'customer journey',
    hint: 'Prompt to generate new CustomerJourneyMap',
    changeHint: 'Prompt to modify current CustomerJourneyMap',
  };
  /** The title of what the AI has made. */
  tempTitle = '';
  /** The stage or section that keys move and delete. */
  selected: JourneyPlace | undefined;
  /** The pack of the icon that was picked last. */
  lastIconPack = '';
  private panel: JourneyPanel | undefined;
  /** Letters that have come before the panel was loaded. */
  private typed = '';
  /** What was asked for once: a picture that cannot be had leaves its place empty. */
  private readonly icons = new Set<string>();

  protected read(value: unknown): Journey {
    return readJourney(value);
  }

  override withIds(value: unknown): unknown {
    return journeyForMerging(value);
  }

  override withoutIds(value: unknown): unknown {
    return journeyFromMerged(value);
  }

  protected content(journey: Journey): unknown {
    return drawJourney(this, journey);
  }

  /** The width of a column. If the map does not set it, the columns share the component. */
  get columnWidth(): number {
    return this.ownColumnWidth ?? (this.width - this.edges) / ((this.document?.stages.length ?? 0) + 2);
  }

  private get ownColumnWidth(): number | undefined {
    const width = Number(this.document?.cellWidth);
    return width > 0 ? width : undefined;
  }

  private get edges(): number {
    return this.borderShow ? 2 * this.borderWidth : 0;
  }

  /** Columns that follow the width of the component do not give it one. */
  protected override measure(): ContentSize {
    const { edges } = this;
    const table = this.ground.querySelector<HTMLElement>('.journey-table');
    const height = Math.max(lowest, (table?.offsetHeight ?? 0) + edges);
    return this.ownColumnWidth ? { width: (table?.offsetWidth ?? 0) + edges, height } : { height };
  }

  /** A file that has arrived; what has not is drawn later. */
  iconFile({ iconurl }: JourneyIcon): SvgFile | undefined {
    const path = iconPath(iconurl);
    const file = loadedSvg(path);
    if (!file && path && !this.icons.has(path)) this.wait(loadSvg(path).then(() => queueMicrotask(() => this.panel?.renderNow())));
    this.icons.add(path);
    return file;
  }

  protected override selectAt(at: ScreenPoint): boolean {
    const place = journeyPlaceOf(elementAt(this, at, '[data-kind]'));
    if (place) this.select(place);
    return place !== undefined;
  }

  /** A double click begins to write in what lies there. */
  override openEditor(editor?: EditorController, at?: ScreenPoint): void {
    super.openEditor(editor, at);
    if (at && this.selected) void this.edit(this.selected);
  }

  select(place: JourneyPlace | undefined): void {
    if (isSamePlace(place, this.selected)) return;
    this.selected = place;
    this.redraw();
  }

  elementAt(place: JourneyPlace): HTMLElement | undefined {
    return [...this.ground.querySelectorAll<HTMLElement>('[data-kind]')].find((element) => isSamePlace(journeyPlaceOf(element), place));
  }

  /** Loads the text editor ahead, as a user who comes in is about to write. */
  override startInteract(): void {
    void this.loadPanel();
  }

  private async loadPanel(): Promise<JourneyPanel> {
    const { JourneyPanel } = await import('./JourneyPanel.ts');
    this.panel ??= new JourneyPanel(this);
    return this.panel;
  }

  /** Shows the fields of a stage, a section or a cell beside it. */
  async edit(place: JourneyPlace): Promise<void> {
    if (!this.isReadonly) (await this.loadPanel()).show(place);
  }

  /** Opens the words of a place in time for the letter that is being typed. */
  private writeAt(place: JourneyPlace, event: KeyboardEvent): void {
    const { sections = [] } = this.document ?? {};
    const hasWords = place.kind !== 'cell' || sections.find(({ id }) => id === place.sectionId)?.type === 'text';
    if (!hasWords) return;
    if (this.panel) {
      this.panel.show(place);
      return;
    }
    event.preventDefault();
    this.typed += event.key;
    const write = (panel: JourneyPanel) => {
      const { typed } = this;
      this.typed = '';
      if (!typed) return;
      panel.show(place);
      document.execCommand('insertText', false, typed);
    };
    void this.loadPanel().then(write);
  }

  move(place: JourneyPlace, by: -1 | 1): void {
    if (place.kind === 'stage') this.change('movestage', { stageId: place.stageId, by });
    else if (place.kind === 'section') this.change('movesection', { sectionId: place.sectionId, by });
  }

  async remove(place: JourneyPlace): Promise<void> {
    const { stages = [], sections = [] } = this.document ?? {};
    const stage = place.kind === 'stage' && stages.find(({ id }) => id === place.stageId);
    const section = place.kind === 'section' && sections.find(({ id }) => id === place.sectionId);
    if (this.isReadonly || !(stage || section)) return;
    const what = stage ? `stage '${stage.stage ?? ''}'` : `section '${section ? (section.name ?? '') : ''}'`;
    if (!(await confirm(`Permanently delete this ${what} and its contents ?`, { action: 'Delete', danger: true }))) return;
    if (stage) this.change('deletestage', { stageId: stage.id });
    else if (section) this.change('deletesection', { sectionId: section.id });
  }

  /** The stages and sections of the template take the place of those that are there, as one step. */
  async applyCJMTemplate(name: TemplateName): Promise<void> {
    const { journeyFrom } = await import('./templates.ts');
    this.change('fill', { map: journeyFrom(name) });
  }

  /** Words come into the first cell that is free, or else name a new stage. */
  override beginWriting(event: KeyboardEvent): void {
    const { stages = [], sections = [] } = this.document ?? {};
    const cells = sections
      .filter(({ type }) => type === 'text')
      .flatMap((section) => stages.map(({ id: stageId }) => ({ section, stageId })));
    const free = cells.find(({ section, stageId }) => !plainWords(cellMarkup(section.items[stageId])));
    this.presence.enter();
    const place: JourneyPlace = free
      ? { kind: 'cell', sectionId: free.section.id, stageId: free.stageId }
      : { kind: 'stage', stageId: this.change('addstage') ?? '' };
    void holdLetters(event, this.edit(place));
  }

  override copyItems(): readonly CopiedItem[] {
    return copyCell(this);
  }

  override deleteItems(): void {
    writeCell(this, () => '');
  }

  /** Outside a cell, a list becomes stages, or sections where one is selected. */
  override pasteItems(items: readonly CopiedItem[]): void {
    if (journeyPlaceOf(document.activeElement)?.kind === 'cell') writeCell(this, (present) => present + markupOf(items));
    else if (this.selected?.kind === 'section') addSections(this, items);
    else addStages(this, items);
  }

  /** The next words name it. */
  addStage(): void {
    const stageId = this.change('addstage');
    if (stageId) this.select({ kind: 'stage', stageId });
  }

  override pressKey(event: KeyboardEvent): void {
    const target = event.target as Element;
    const place = journeyPlaceOf(target) ?? this.selected;
    if (this.isReadonly || event.ctrlKey || event.metaKey) return;
    if (!place) {
      if (isLetter(event)) this.beginWriting(event);
      return;
    }
    // A button does with its other keys what it does with a click.
    if (target.matches('button') && !isLetter(event)) return;
    const step = event.altKey && { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key];
    if (step) this.move(place, step as -1 | 1);
    else if (isLetter(event)) {
      this.writeAt(place, event);
      return;
    } else if (event.key === 'Enter' || event.key === 'F2' || event.key === ' ') void this.edit(place);
    else if ((event.key === 'Delete' || event.key === 'Backspace') && place.kind !== 'cell') void this.remove(place);
    else return;
    event.preventDefault();
  }

  override escape(): boolean {
    const wasSelected = this.selected !== undefined;
    this.select(undefined);
    return wasSelected;
  }

  override get told(): Told | undefined {
    const { selected: place, document: map } = this;
    if (!place || !map || place.kind === 'newsection') return undefined;
    const stage = 'stageId' in place ? map.stages.find(({ id }) => id === place.stageId) : undefined;
    const section = 'sectionId' in place ? map.sections.find(({ id }) => id === place.sectionId) : undefined;
    const name = [section?.name, stage?.stage].filter(Boolean).join(', ') || map.stageName || 'Unnamed';
    const words = section && stage ? `${cellWords(section, stage.id) || 'empty'}, ${name}` : name;
    return { id: Object.values(place).join(' '), words, kind: place.kind };
  }

  override stopInteract(): void {
    this.panel?.close();
    this.select(undefined);
  }

  /** The files of the project that the cells show. */
  getFileAssets(): string[] {
    return journeyFiles(this.document);
  }

  getStoreExportData(data: string, storeTemplateID: string): string | null {
    return picturesInStore(this.editor, data, storeTemplateID, false);
  }

  // What the AI makes of it

  protected override get toldContent(): string {
    return this.cjmtext;
  }

  /** The table row by row: a section, and what it has in each stage. */
  override getSaidContent(): unknown {
    const { stageName = '', stages = [], sections = [] } = this.document ?? {};
    const rows = sections.map((section) => [section.name ?? '', ...stages.map(({ id }) => cellWords(section, id))]);
    return stages.length > 0 ? [[stageName, ...stages.map(({ stage = '' }) => stage)], ...rows] : '';
  }

  protected override takeGenerated(content: Readonly<Record<string, unknown>>): boolean {
    const answer = readJourneyAnswer(content, this.document);
    if (!answer) return false;
    this.tempTitle = answer.stageName ?? '';
    this.storeDocument({ ...(this.document ?? newJourney()), ...answer });
    return true;
  }

  /** Offers the icons beside a button, at the pack of the present one. */
  async pickIcon(anchor: HTMLElement, take: (icon: Pick<JourneyIcon, 'iconurl' | 'icontype'>) => void, present = ''): Promise<void> {
    const library = await this.editor.use('artworkController');
    const first = iconPath(present) || assetPath('icons', this.lastIconPack || 'default', '');
    const takePath = (path: string) => {
      this.lastIconPack = path.split('/').at(-2) ?? '';
      take({ iconurl: path, icontype: this.lastIconPack });
    };
    library?.pick(anchor, 'icons', takePath, first);
  }
}
