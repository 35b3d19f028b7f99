/*
 * Draws the settings of a storyboard as one long page, with a row of buttons that lead to its
 * sections. The drawing starts from the board that is passed in, and one method per kind of
 * section turns its part into controls. Those controls write nothing themselves: they ask the
 * storyboard for a named change, or hand over to its dialogs. What they show is therefore what the
 * board holds at the next drawing. The one thing kept here is the type picked for a field not yet
 * added, which belongs to no document.
 */
import './settings-screen.css';
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { type IconName, icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { colorOr } from '#common/utils/colours.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { choice, colorBox, dropDown, switchBox, textArea, textField, toolButton } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import {
  artStyles,
  type FrameField,
  type FrameFieldType,
  frameFieldTypes,
  getFieldTypeLabel,
  presetFields,
} from '#contract/powerups/storyboard/fields.ts';
import { formatFrameNumber, numberFormats } from '#contract/powerups/storyboard/numbers.ts';
import {
  type BrandGuide,
  type EntryList,
  entryNouns,
  type Storyboard,
  type StoryboardEntry,
  storyboardEntries,
} from '#contract/powerups/storyboard.ts';
import { dragItem } from '../base/dragging.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';
import { type StoryboardSection, sections } from './sections.ts';

/**
 * The keys are the names of the colors in the brand guide, and are sent as they stand in its
 * changes. Their order is the order of the color boxes.
 */
const brandColors = { primaryColor: 'Primary', secondaryColor: 'Secondary', accentColor: 'Accent', bgColor: 'Background' } as const;

const palette = [
  ...['#ffffff', '#FAFAFA', '#F5F5F5', '#E0E0E0', '#BDBDBD', '#9E9E9E', '#757575', '#616161', '#424242', '#212121', '#000000'],
  ...['#f44336', '#E91E63', '#9C27B0', '#1c7ce2', '#3F51B5', '#2196F3', '#03A9F4', '#00BCD4', '#009688', '#4CAF50', '#8BC34A'],
  ...['#CDDC39', '#FFEB3B', '#FF9800', '#795548', '#607D8B'],
];

const typeLabels = Object.fromEntries(Object.entries(frameFieldTypes).map(([type, { label }]) => [type, label])) as Record<
  FrameFieldType,
  string
>;

/** Stands in place of the board while the user sets up its fields, numbers and lists. */
export class SettingsScreen {
  /** The type of the field that the user is about to add. */
  private newType: FrameFieldType = 'text';

  /**
   * The storyboard makes one screen when its settings first open and keeps it, so the type picked
   * for a new field is still there after closing and reopening.
   */
  constructor(private readonly storyboard: QZ_StoryBoard_ID) {}

  draw(board: Storyboard): TemplateResult {
    const { storyboard } = this;
    // The sections are all built at each drawing, because going to one scrolls to it and doesn't
    // swap the content. The record type makes a new section fail to compile until it has content
    // here. Note that the section "scenes" shows the list "customScenes".
    const contents: Record<StoryboardSection, unknown> = {
      fields: this.fields(board.settings.storyboardSettings.customFields),
      numbers: this.numbers(board),
      brand: this.brandGuide(board.settings.storyboardSettings.brandGuide),
      features: this.features(board),
      characters: this.entries(board, 'characters'),
      scenes: this.entries(board, 'customScenes'),
    };
    const names = Object.keys(sections) as StoryboardSection[];
    // With `nothing`, lit leaves the attribute out, so only the current section carries
    // aria-current.
    const item = (name: StoryboardSection) =>
      html`<button aria-current=${name === storyboard.section ? 'true' : nothing} @click=${() => storyboard.goToSection(name)}>${sections[name]}</button>`;
    return html`<nav class="storyboard-nav" aria-label="Settings">${names.map(item)}</nav>
      <div class="storyboard-scroll storyboard-settings qz-scroll">
        ${names.map((name) => html`<section data-section=${name} aria-label=${sections[name]}><h3>${sections[name]}</h3>${contents[name]}</section>`)}
      </div>`;
  }

  private fields(fields: readonly FrameField[]): TemplateResult {
    const { storyboard, newType } = this;
    // A preset counts as added when a field has its key as id. Its button is then disabled and
    // shows a check, and becomes usable again once that field is removed.
    const preset = (key: string) => {
      const { name, icon: sign } = presetFields[key] as { name: string; icon: IconName };
      const isAdded = fields.some(({ id }) => id === key);
      const add = () => storyboard.change('addpresetfield', { key });
      return html`<button class="qz-btn" ?disabled=${isAdded} @click=${add}>${icon(isAdded ? 'check' : sign)}${name}</button>`;
    };
    const text = (name: string, label: string, placeholder: string) =>
      html`<label class="qz-label">${label}<span class="qz-field"><input name=${name} placeholder=${placeholder} /></span></label>`;
    // Picking a type changes this screen and not the board, which hears of it only when the form
    // is submitted.
    const type = { value: newType, write: (type: FrameFieldType) => this.chooseType(type) };
    // Rows are keyed by field id, so a row keeps its own elements when fields are moved or
    // removed. The inputs of the form have no bound value, so the redraw after picking a type
    // leaves a name that is half typed alone.
    return html`<ul class="storyboard-fields" data-id="fields">
        ${repeat(
          fields,
          ({ id }) => id,
          (each) => this.field(each),
        )}
      </ul>
      <p class="qz-quiet">Every frame has these fields. Add one that is often needed, or your own:</p>
      <div class="storyboard-choices">${Object.keys(presetFields).map(preset)}</div>
      <form class="storyboard-form" @submit=${(event: Event) => this.addField(event)} @focusin=${restShortcuts} @focusout=${wakeShortcuts}>
        ${text('name', 'Name', 'Camera')}
        <label class="qz-label">Type${dropDown('Type', type, typeLabels)}</label>
        ${newType === 'dropdown' ? text('choices', 'Choices', 'Wide, Close, Medium') : nothing}
        <button class="qz-btn">${icon('plus')}Add field</button>
      </form>`;
  }

  private field({ id, name = '', type = 'text', icon: sign, options = [] }: FrameField): TemplateResult {
    const { storyboard } = this;
    const drag = (press: PointerEvent) => dragItem(storyboard, press, { change: 'movefield', items: 'li', lists: '.storyboard-fields' });
    const rename = { label: 'Field name', text: name, write: (name: string) => storyboard.change('renamefield', { fieldId: id, name }) };
    // Empty parts are dropped before joining, so a field without options shows its type alone with
    // no colon after it. With the options Wide and Close, the label is followed by ": Wide,
    // Close".
    const about = [getFieldTypeLabel(type), options.join(', ')].filter(Boolean).join(': ');
    return html`<li data-id=${id} ?data-held=${id === storyboard.heldId} @pointerdown=${drag}>
      ${icon('grip-vertical')}${icon(signOf(sign, type))}${storyboard.writing.title(`field ${id}`, rename, name || 'Untitled')}
      <small class="qz-quiet qz-clip">${about}</small>
      ${toolButton(`Remove ${name}`, 'trash', () => storyboard.change('deletefield', { fieldId: id }))}
    </li>`;
  }

  /**
   * The type is a plain property that nothing observes, so the redraw is what makes the choices
   * input come or go.
   */
  private chooseType(type: FrameFieldType): void {
    this.newType = type;
    this.storyboard.redraw();
  }

  /**
   * Without preventDefault the browser would submit the form and leave the page. The input for
   * choices exists only for the type "dropdown"; for others it is absent from the form data and
   * defaults to an empty string. When the change gives back nothing, the form stays filled in for
   * another try. Otherwise it is emptied and the type returns to "text".
   */
  private addField(event: Event): void {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    const { name = '', choices = '' } = Object.fromEntries(new FormData(form)) as Record<string, string>;
    if (!this.storyboard.change('addfield', { name, type: this.newType, choices })) return void alert('Please enter a field name');
    form.reset();
    this.chooseType('text');
  }

  private numbers({ settings }: Storyboard): TemplateResult {
    const { storyboard } = this;
    const { frameNumber } = settings.storyboardSettings;
    // A stored format that isn't in the list selects "number". Object.hasOwn keeps inherited names
    // such as "toString" from passing as formats.
    const format = Object.hasOwn(numberFormats, frameNumber.format) ? frameNumber.format : 'number';
    const write = (format: string) => storyboard.change('setframenumber', { format });
    const prefix = { value: frameNumber.prefix, write: (prefix: string) => storyboard.change('setframenumber', { prefix }) };
    const start = {
      value: String(frameNumber.startFrom || 1),
      // Reads the leading digits: "12b" gives 12, while "abc", an empty text and "0" all give 1.
      write(text: string) {
        storyboard.change('setframenumber', { startFrom: Number.parseInt(text, 10) || 1 });
        // The field then says what was understood, also where that is as before.
        storyboard.redraw();
      },
    };
    // Formatted from the stored settings for frames 1, 2 and 3, so the line follows a change of
    // format, prefix or start at the next drawing.
    const example = [1, 2, 3].map((sequence) => formatFrameNumber(frameNumber, sequence)).join(', ');
    return html`${choice('Number format', { value: format as keyof typeof numberFormats, write }, numberFormats)}
      <div class="storyboard-form">${textField('Prefix', prefix, { placeholder: 'Shot' })} ${textField('Start from', start)}</div>
      <p class="qz-quiet">The first frames read: ${example}</p>`;
  }

  private brandGuide(guide: BrandGuide): TemplateResult {
    const { storyboard } = this;
    const set = (fields: Partial<BrandGuide>) => storyboard.change('setbrandguide', fields);
    const color = (name: keyof typeof brandColors) => {
      // Writing and previewing must name the same change and the same field, or the color seen
      // while picking would differ from the one that is kept.
      const property = opaqueColor({
        value: colorOr(guide[name], '#ffffff'),
        write: (color) => set({ [name]: color }),
        preview: (color) => storyboard.preview('setbrandguide', { [name]: color }),
      });
      return html`<label class="qz-label">${brandColors[name]}${colorBox(`${brandColors[name]} color`, property, { palette })}</label>`;
    };
    // The guide holds a single style, so choosing another replaces it. Pressing the chosen one
    // again sends an empty string, which leaves none pressed.
    const style = ([key, label]: [string, string]) => {
      const isChosen = key === guide.artStyle;
      return html`<button class="qz-btn" aria-pressed=${isChosen} @click=${() => set({ artStyle: isChosen ? '' : key })}>${label}</button>`;
    };
    const notes = { value: guide.styleNotes, write: (styleNotes: string) => set({ styleNotes }) };
    return html`<p class="qz-quiet">The AI draws its pictures by this guide.</p>
      <div class="storyboard-form">${(Object.keys(brandColors) as (keyof typeof brandColors)[]).map(color)}</div>
      <div class="storyboard-choices" role="group" aria-label="Art style">${Object.entries(artStyles).map(style)}</div>
      ${textArea('Style notes', notes, { placeholder: 'Soft light, few details in the background' })}`;
  }

  /**
   * These switches decide which views the storyboard offers. Switching one off while its view
   * shows brings back the frames, since viewMode checks the switch at each reading. The lists
   * further down this page are drawn whether the switches are on or off.
   */
  private features({ settings }: Storyboard): TemplateResult {
    const { enableCharacters, enableScenes } = settings.storyboardSettings.features;
    const { storyboard } = this;
    const characters = {
      value: enableCharacters,
      write: (enableCharacters: boolean) => storyboard.change('setfeatures', { enableCharacters }),
    };
    const scenes = { value: enableScenes, write: (enableScenes: boolean) => storyboard.change('setfeatures', { enableScenes }) };
    return html`${switchBox('Characters', characters)}${switchBox('Scenes', scenes)}
      <p class="qz-quiet">Each has a view of its own, and frames name theirs.</p>`;
  }

  /**
   * Serves both lists. The name of the list goes into data-id, which tells apart two elements that
   * share a class. The dialog gets no id here, unlike at the pencil of an existing entry.
   */
  private entries(board: Storyboard, list: EntryList): TemplateResult {
    const noun = entryNouns[list];
    return html`<ul class="storyboard-entries" data-id=${list}>
        ${repeat(
          storyboardEntries(board, list),
          ({ id }) => id,
          (entry) => this.entry(list, entry),
        )}
      </ul>
      <button class="qz-btn" @click=${() => this.storyboard.dialogs.nameEntry(list)}>${icon('plus')}Add ${noun}</button>`;
  }

  private entry(list: EntryList, { id, name = '', image }: StoryboardEntry): TemplateResult {
    const { storyboard } = this;
    // The selector names this one list, so a character is not offered the scenes as a place to
    // drop. The drag starts at the handle alone, whereas a field can be dragged by its whole row.
    const drag = (press: PointerEvent) =>
      dragItem(storyboard, press, { change: 'moveentry', items: 'li', lists: `.storyboard-entries[data-id=${list}]` });
    const sign = icon(list === 'characters' ? 'user' : 'photo');
    return html`<li data-id=${id} ?data-held=${id === storyboard.heldId}>
      <span class="storyboard-handle is-control" @pointerdown=${drag}>${icon('grip-vertical')}</span>
      <span class="storyboard-face">${image ? html`<img src=${shownAddress(image)} alt="" draggable="false" />` : sign}</span>
      <b class="qz-clip">${name}</b>
      ${toolButton(`Edit ${name}`, 'pencil', () => void storyboard.dialogs.nameEntry(list, id))}
      ${toolButton(`Delete ${name}`, 'trash', () => void storyboard.deleteEntry(list, id))}
    </li>`;
  }
}

/**
 * A stored icon counts only if a preset or a field type uses it too. Otherwise the icon of the
 * type is taken, and "letter-t" when the type is unknown as well, so a board with odd data still
 * gets an icon for the row.
 */
const signOf = (stored: string | undefined, type: string): IconName =>
  (Object.values({ ...presetFields, ...frameFieldTypes }).find((each) => each.icon === stored)?.icon ??
    Object(frameFieldTypes)[type]?.icon ??
    'letter-t') as IconName;
