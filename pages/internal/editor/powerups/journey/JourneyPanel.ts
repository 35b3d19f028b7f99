import './journey-panel.css';
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { giveUpIn } from '#common/kept/typing.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { type ListItem, takeList } from '#common/utils/pasted-items.ts';
import { choice, colorBox, dropDown, type Property, swatches, textField, toolButton } from '#common/widgets/controls.ts';
import { edits, settled } from '#common/widgets/fields/edit.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import type { FieldsOf } from '#contract/powerups/document.ts';
import {
  cellMarkup,
  firstLook,
  type Journey,
  type JourneyCell,
  type JourneyIcon,
  type JourneySection,
  journeyChanges,
  levelOf,
  newSectionColor,
  newStageColor,
  readableColors,
  type SectionKind,
} from '#contract/powerups/journey.ts';
import { firstGraph, firstLevels } from '#contract/powerups/journey-steps.ts';
import { BesidePanel } from '../base/BesidePanel.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';
import { addSections, addStages } from './add-list.ts';
import { CellText } from './CellText.ts';
import { drawJourneyIcon } from './draw-journey.ts';
import { pictureAddressOf } from './pictures.ts';
import type { JourneyPlace } from './places.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

const palette = [
  ...['#ffffff', '#FAFAFA', '#F5F5F5', '#E0E0E0', '#BDBDBD', '#9E9E9E', '#757575', '#616161', '#424242', '#212121', '#000000'],
  ...['#f44336', '#E91E63', '#9C27B0', '#673AB7', '#3F51B5', '#2196F3', '#03A9F4', '#00BCD4', '#009688', '#4CAF50', '#8BC34A'],
  ...['#CDDC39', '#FFEB3B', '#FF9800', '#795548', '#607D8B'],
];

const kinds = { text: 'Text', image: 'Picture', icon: 'Icons', graph: 'Emotion graph' } as const;
const placements = { none: 'Without labels', bottom: 'Labels below', top: 'Labels above' } as const;
const sizes = { small: 'Small', medium: 'Medium', large: 'Large' } as const;
const wide = { width: 'wide' } as const;

/** What is typed outlasts what others change meanwhile. */
const labelText = { toText: String, toValue: (text: string) => text.trim(), isWords: true };
const nameText = { ...labelText, toValue: (text: string) => text.trim() || undefined };

/** The icons of a cell, or the levels of a section. */
type Holder = { readonly sectionId: string; readonly stageId?: string };

type Edit = <Name extends keyof typeof journeyChanges>(name: Name, ...fields: FieldsOf<(typeof journeyChanges)[Name]>) => void;

/** The fields of a stage, a section or a cell, or those of a section that is yet to be made. */
export class JourneyPanel extends BesidePanel<QZ_CustomerJourney_ID> {
  private at: JourneyPlace = { kind: 'newsection' };
  /** Holds the new section until it is made. */
  private draft: Journey | undefined;
  private text: CellText | undefined;

  protected get anchor(): HTMLElement | undefined {
    return this.powerUp.elementAt(this.at);
  }

  show(at: JourneyPlace, draft = at.kind === 'newsection' ? newDraft() : undefined): void {
    this.close();
    this.at = at;
    this.draft = draft;
    const signal = this.open(labels[at.kind], 'journey-panel');
    const { element } = this;
    if (!signal || !element) return;
    if (this.cell?.section.type === 'text') this.openText(signal);
    else element.querySelector<HTMLInputElement>('input:not([type])')?.select();
  }

  protected rows(): TemplateResult | undefined {
    const { at, draft } = this;
    const section = this.section;
    const fields = draft
      ? this.newSectionFields(draft.sections[0] as JourneySection)
      : at.kind === 'stage'
        ? this.stageFields(at.stageId)
        : at.kind === 'section'
          ? section && this.sectionFields(section)
          : this.cellFields();
    if (fields) return html`${keyed(JSON.stringify(at), html`<div class="journey-panel-rows">${fields}</div>`)}`;
    if (this.isOpen) notice(`This ${at.kind} is gone.`);
    return undefined;
  }

  private get journey(): Journey | undefined {
    return this.draft ?? this.powerUp.document;
  }

  private get section(): JourneySection | undefined {
    const { at } = this;
    return 'sectionId' in at ? this.journey?.sections.find(({ id }) => id === at.sectionId) : undefined;
  }

  private get cell(): { section: JourneySection; stageId: string; item: JourneyCell | undefined } | undefined {
    const { at, section, journey } = this;
    if (at.kind !== 'cell' || !section || !journey?.stages.some(({ id }) => id === at.stageId)) return undefined;
    return { section, stageId: at.stageId, item: section.items[at.stageId] };
  }

  /** Changes the map, or the section that is yet to be made: that which is open now, also when it is called later. */
  private get edit(): Edit {
    const { draft, powerUp } = this;
    return (name, ...fields) => {
      const change = journeyChanges[name] as (journey: Journey, ...fields: readonly unknown[]) => unknown;
      if (draft) change(draft, ...fields);
      else powerUp.change(name, ...fields);
      this.renderNow();
    };
  }

  /** A question closes the panel. Afterwards it is there again, unless its thing is gone. */
  private async returnAfter(answer: Promise<unknown>): Promise<void> {
    const { at, draft } = this;
    await answer;
    if (!this.isOpen) this.show(at, draft);
  }

  // Stages and sections

  /** An empty name is refused, and the old one stays. Enter is done with it. A list that is pasted there goes to `add`. */
  private nameField(value: string, write: (name: string) => void, add?: (items: readonly ListItem[]) => void): TemplateResult {
    const property = { value, write };
    const refuse = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || (event.target as HTMLInputElement).value.trim()) return;
      // The key would press the button of the question.
      event.preventDefault();
      event.stopImmediatePropagation();
      void this.returnAfter(alert('Name cannot be empty'));
    };
    // The field has written its name by then.
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      this.close();
    };
    return html`<label class="qz-label is-wide" @keydown=${leave}>Name<span class="qz-field"
      ><input autofocus .value=${settled(property, nameText)} @keydown=${refuse} @focus=${edits(property, nameText)}
        @paste=${add && this.taking(add)} /></span></label>`;
  }

  private taking(add: (items: readonly ListItem[]) => void): (event: ClipboardEvent) => void {
    return (event) =>
      takeList(event, (items) => {
        this.close();
        add(items);
      });
  }

  private colorField(label: string, value: string, write: (color: string) => void): TemplateResult {
    const property = opaqueColor({ value, write });
    return html`<div class="qz-label" role="group" aria-label=${label}>${label}${colorBox(label, property, { ...wide, palette })}</div>`;
  }

  /** Words stand on it. */
  private groundField(value: string, write: (color: string) => void): TemplateResult {
    const others = readableColors(value);
    const label = 'Easier to read';
    return html`${this.colorField('Colour', value, write)}
      ${others.length > 0 ? html`<div class="qz-label">${label}${swatches(label, { value, write }, others)}</div>` : nothing}`;
  }

  private stageFields(stageId: string): TemplateResult | undefined {
    const { stages = [], stageName = '', stageColor = '' } = this.journey ?? {};
    const index = stages.findIndex(({ id }) => id === stageId);
    const stage = stages[index];
    if (stageId && !stage) return undefined;
    if (!stage)
      return html`${this.nameField(stageName, (name) => this.edit('settitle', { stageName: name }))}
        ${this.groundField(stageColor || firstLook.stageColor, (color) => this.edit('settitle', { stageColor: color }))}`;
    const write = (fields: object) => this.edit('updatestage', { stageId, stage: fields });
    const name = this.nameField(
      stage.stage ?? '',
      (name) => write({ stage: name }),
      (items) => addStages(this.powerUp, items, stageId),
    );
    return html`${name}
      ${this.groundField(stage.color ?? newStageColor, (color) => write({ color }))}
      ${this.ordering(['Move left', 'arrow-left'], ['Move right', 'arrow-right'], index, stages.length)}`;
  }

  private ordering(
    back: readonly [string, 'arrow-left' | 'arrow-up'],
    on: readonly [string, 'arrow-right' | 'arrow-down'],
    index: number,
    count: number,
  ): TemplateResult {
    const { at, powerUp } = this;
    const step = ([label, name]: typeof back | typeof on, by: -1 | 1, isEnd: boolean) => {
      const press = () => {
        powerUp.move(at, by);
        powerUp.redrawNow();
        this.renderNow();
      };
      return html`<button class="qz-tool" aria-label=${label} aria-disabled=${isEnd} @click=${press}>${icon(name)}</button>`;
    };
    return html`<div class="qz-line">
      ${step(back, -1, index === 0)}${step(on, 1, index === count - 1)}<span class="qz-grow"></span>
      ${toolButton('Delete', 'trash', () => void this.returnAfter(powerUp.remove(at)))}
    </div>`;
  }

  private sectionFields(section: JourneySection): TemplateResult {
    const { sections = [] } = this.journey ?? {};
    const name = this.nameField(section.name ?? '', (name) => this.writeSection(section, { name }));
    return html`${name}${this.kindFields(section)}
      ${this.ordering(['Move up', 'arrow-up'], ['Move down', 'arrow-down'], sections.indexOf(section), sections.length)}`;
  }

  private newSectionFields(section: JourneySection): TemplateResult {
    const create = () => {
      const { id, items, ...made } = section;
      const name = this.element?.querySelector('input')?.value.trim();
      if (!name) return void this.returnAfter(alert('Section name cannot be empty'));
      const { type, color, subtype, graphs, graphsize, graphline, graphtype, graphcolor } = made;
      const graph = type === 'graph' && { graphs, graphsize, graphline, graphtype, graphcolor };
      const labels = (type === 'icon' || type === 'image') && { subtype };
      this.close();
      this.powerUp.change('addsection', { section: { name, type, color, ...labels, ...graph } as JourneySection });
      return undefined;
    };
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      create();
    };
    const type = { value: section.type, write: (type: SectionKind) => this.writeSection(section, { type }) };
    return html`<label class="qz-label is-wide">Name<span class="qz-field"><input autofocus @keydown=${press}
        @paste=${this.taking((items) => addSections(this.powerUp, items))} /></span></label>
      <div class="qz-label">Content${dropDown('Content', type, kinds, wide)}</div>
      ${this.kindFields(section)}
      <button class="qz-btn is-main" @click=${create}>Create section</button>`;
  }

  private writeSection({ id: sectionId }: JourneySection, section: Partial<JourneySection>): void {
    this.edit('updatesection', { sectionId, section });
  }

  private kindFields(section: JourneySection): unknown {
    const { id: sectionId, type, subtype = 'none', color = newSectionColor } = section;
    const property = <Value>(name: keyof JourneySection, value: Value): Property<Value> => ({
      value,
      write: (value) => this.writeSection(section, { [name]: value }),
    });
    const { graphline = 'straight', graphtype = 'solid', graphsize = 'medium', graphcolor = '#3F7CAC', graphs = [] } = section;
    const graph = () => html`
      ${choice('Line', property('graphline', graphline), { straight: 'Straight', curve: 'Curved' }, wide)}
      ${choice('Style', property('graphtype', graphtype), { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted' }, wide)}
      ${choice('Size of the faces', property('graphsize', graphsize), sizes, wide)}
      ${this.colorField('Line colour', graphcolor, (color) => this.writeSection(section, { graphcolor: color }))}
      ${this.iconList('Levels', { sectionId }, graphs, true)}`;
    return html`${type === 'icon' || type === 'image' ? choice('Labels', property('subtype', subtype), placements, wide) : nothing}
      ${this.colorField('Colour', color, (color) => this.writeSection(section, { color }))}
      ${type === 'graph' ? graph() : nothing}`;
  }

  // Cells

  private cellFields(): TemplateResult | undefined {
    const { cell } = this;
    if (!cell) return undefined;
    const { section, stageId, item } = cell;
    const sectionId = section.id;
    const write = (fields: Partial<JourneyCell>) => this.edit('setcell', { sectionId, stageId, cell: fields });
    if (section.type === 'text')
      return html`${this.text?.tools() ?? nothing}${this.text?.element ?? nothing}
        <button class="qz-btn is-main" @click=${() => this.close()}>Save</button>`;
    if (section.type === 'image') return this.pictureFields(cell, write);
    if (section.type === 'graph') return this.levelFields(cell, (num) => write({ num }));
    const { color = '#444444', size = 'medium', icons = [], labelPlacement = section.subtype ?? 'none' } = item ?? {};
    return html`${this.iconList('Icons', { sectionId, stageId }, icons, labelPlacement !== 'none')}
      ${choice('Size', { value: size, write: (size) => write({ size }) }, sizes, wide)}
      ${this.colorField('Colour', color, (color) => write({ color }))}`;
  }

  private pictureFields(
    { section, stageId, item }: NonNullable<typeof this.cell>,
    write: (fields: Partial<JourneyCell>) => void,
  ): TemplateResult {
    const { imgurl = '', label = '', labelPlacement = section.subtype ?? 'none' } = item ?? {};
    const { powerUp, at } = this;
    const choose = async () => {
      const picture = await (await powerUp.editor.use('imageController'))?.pick();
      // Another cell may be open by now, or this one be gone.
      if (picture) powerUp.change('setcell', { sectionId: section.id, stageId, cell: { imgurl: pictureAddressOf(picture.id ?? '') } });
      if (!this.isOpen) this.show(at);
    };
    const written = { value: label, write: (label: string) => write({ label }), stored: () => this.cell?.item?.label ?? '' };
    return html`${imgurl ? html`<img src=${shownAddress(imgurl)} alt=${label} />` : nothing}
      <div class="qz-line">
        <button class="qz-btn qz-grow" @click=${choose}>${icon('photo')}${imgurl ? 'Replace picture' : 'Choose picture'}</button>
        ${imgurl ? toolButton('Remove picture', 'trash', () => write({ imgurl: '' })) : nothing}
      </div>
      ${labelPlacement === 'none' ? nothing : textField('Label', written, wide)}`;
  }

  private levelFields({ section, item }: NonNullable<typeof this.cell>, choose: (num: number) => void): TemplateResult {
    const { graphs = [], id: sectionId } = section;
    const chosen = levelOf(section, item);
    const level = (each: JourneyIcon, num: number) => html`<button class="qz-btn is-plain journey-level" aria-pressed=${num === chosen}
      @click=${() => choose(num)}>${drawJourneyIcon(this.powerUp, each)}${each.label || `Level ${num + 1}`}</button>`;
    return html`${repeat(graphs, ({ id }) => id, level)}${this.addButton('Add level', { sectionId })}`;
  }

  private addButton(label: string, holder: Holder): TemplateResult {
    // What is picked goes to the thing for which it was asked, whatever is open by then.
    const { edit } = this;
    const take = (icon: Pick<JourneyIcon, 'iconurl' | 'icontype'>) => {
      edit('addicon', { ...holder, icon });
      this.element?.querySelector('.journey-icon-list > :last-child')?.scrollIntoView({ block: 'nearest' });
    };
    const add = ({ currentTarget }: Event) => this.powerUp.pickIcon(currentTarget as HTMLElement, take);
    return html`<button class="qz-btn" @click=${add}>${icon('plus')}${label}</button>`;
  }

  private iconList(label: string, holder: Holder, icons: readonly JourneyIcon[], hasLabels: boolean): TemplateResult {
    const { edit } = this;
    const reorder = (from: number, to: number) => {
      const [moved, ...others] = [icons[from], ...icons.filter((_, index) => index !== from)];
      if (moved) edit('moveicon', { ...holder, iconId: moved.id, before: others[to]?.id });
    };
    const one = (each: JourneyIcon) => {
      const { id: iconId, label } = each;
      const take = (icon: Partial<JourneyIcon>) => edit('updateicon', { ...holder, iconId, icon });
      const replace = ({ currentTarget }: Event) => this.powerUp.pickIcon(currentTarget as HTMLElement, take, each.iconurl);
      const property = { value: label, write: (label: string) => take({ label }) };
      const field = html`<span class="qz-field qz-grow"><input aria-label="Label" placeholder="Label"
        .value=${settled(property, labelText)} @focus=${edits(property, labelText)} /></span>`;
      return html`<li class="qz-line">
        <button class="qz-tool" aria-label="Replace icon" @click=${replace}>${drawJourneyIcon(this.powerUp, each)}</button>
        ${hasLabels ? field : html`<span class="qz-grow"></span>`}
        <button class="qz-tool is-small" aria-label="Remove icon" @click=${() => edit('deleteicon', { ...holder, iconId })}>${icon('x')}</button>
      </li>`;
    };
    return html`<div class="qz-label" role="group" aria-label=${label}>${label}
      <ul class="journey-icon-list" ${sortable(reorder)}>${repeat(icons, ({ id }) => id, one)}</ul>
      ${this.addButton(holder.stageId === undefined ? 'Add level' : 'Add icon', holder)}
    </div>`;
  }

  /** What was written is kept however the panel closes, but for Escape. */
  private openText(signal: AbortSignal): void {
    const { at, cell, powerUp, element } = this;
    if (!cell || !element) return;
    const { stageId } = cell;
    const sectionId = cell.section.id;
    const text = new CellText(cellMarkup(cell.item), () => this.text === text && this.at === at && this.renderNow());
    this.text = text;
    let isKept = true;
    const press = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') isKept = false;
    };
    element.addEventListener('keydown', press, { signal, capture: true });
    signal.addEventListener('abort', () => {
      const present = cellMarkup(powerUp.document?.sections.find(({ id }) => id === sectionId)?.items[stageId]);
      const content = isKept ? text.over(present) : undefined;
      if (this.text === text) this.text = undefined;
      if (!isKept) giveUpIn(text.element);
      text.destroy();
      if (content !== undefined) powerUp.change('setcell', { sectionId, stageId, cell: { content: encodeURIComponent(content) } });
    });
    this.renderNow();
    text.focus();
  }
}

const labels = { stage: 'Stage', section: 'Section', cell: 'Cell', newsection: 'New section' } as const;

function newDraft(): Journey {
  const looks = { graphs: firstLevels(), ...firstGraph };
  return { stages: [], sections: [{ id: 'new', type: 'text', color: newSectionColor, subtype: 'none', ...looks, items: {} }] };
}
