import { html } from 'lit';
import { ItemNames } from '#common/utils/differences.ts';
import { type Property, toolButton } from '#common/widgets/controls.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Stage } from '#stage/Stage.ts';
import { Sections } from '../../stage/Sections.ts';
import type { wireframeChanges } from '../document/changes.ts';
import type { WireframeScreen } from '../document/screen.ts';
import { defaults, WIDGETS, withDefaults } from '../drawing/registry.ts';

export const sectionTitles = {
  following: 'In its container',
  content: 'Content',
  table: 'Table',
  colors: 'Colours',
  text: 'Text',
} as const;
export type SectionId = keyof typeof sectionTitles;

interface PanelState {
  readonly sections: Sections<SectionId>;
  /** The names of each list's items, by its widget and key. */
  readonly names: Map<string, ItemNames>;
}

const states = new WeakMap<object, PanelState>();

/** What the properties keep from one drawing to the next, and from one visit to the next. */
export function panelStateOf(stage: Stage<WireframeScreen>): PanelState {
  const state = states.get(stage.element) ?? { sections: new Sections(Object.keys(sectionTitles) as SectionId[]), names: new Map() };
  states.set(stage.element, state);
  state.sections.redraw = () => stage.redraw();
  return state;
}

const optionsMade = new Map<string, Readonly<Record<string, string>>>();
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** What is selected, as the controls of the properties read and write it. Each control is one undo step, for all of them. */
export class SelectedWidgets {
  readonly ids: readonly string[];
  readonly values: readonly Readonly<Record<string, unknown>>[];

  constructor(
    readonly stage: Stage<WireframeScreen>,
    readonly nodes: readonly WireframeNode[],
  ) {
    this.ids = nodes.map(({ id }) => id);
    this.values = nodes.map(withDefaults);
  }

  /** Nothing where they differ. */
  property(key: string): Property<unknown> {
    const shared = (values: readonly Readonly<Record<string, unknown>>[]) =>
      values.every((props) => isSame(props[key], values[0]?.[key])) ? values[0]?.[key] : undefined;
    return {
      value: shared(this.values),
      write: (value) => this.setProps({ [key]: value }, typeof value === 'string' ? value : ''),
      preview: (value) => this.stage.work.preview?.('setprops', { ids: this.ids, props: { [key]: value } }),
      stored: () => shared(this.stored.map(withDefaults)),
    };
  }

  /** What the user has typed, the `words`, is kept for them where it can be stored no more. */
  setProps(props: Readonly<Record<string, unknown>>, words = ''): void {
    const obstacle = this.stage.work.obstacle ?? (this.stored.length === 0 ? 'This widget was deleted.' : undefined);
    if (obstacle && words) keepLostWords(obstacle, words);
    else this.stage.change<typeof wireframeChanges, 'setprops'>('setprops', { ids: this.ids, props });
  }

  /** A field of their own look over the theme; the empty text stands for none. */
  style(key: string, read: (value: unknown) => unknown): Property<unknown> {
    const [value, other] = new Set(this.nodes.map(({ style }) => read(style?.[key])));
    const fields = (next: unknown) => ({ ids: this.ids, style: { [key]: next === '' ? undefined : next } });
    return {
      value: other === undefined ? value : undefined,
      write: (next) => void this.stage.change<typeof wireframeChanges, 'setstyle'>('setstyle', fields(next)),
      preview: (next) => this.stage.work.preview?.('setstyle', fields(next)),
    };
  }

  clearer(key: string): unknown {
    return toolButton('Back to the theme colour', 'x', () => this.style(key, String).write(''));
  }

  /** Takes these fields of their look away, and gives these props their defaults, with those that have followed the look. */
  resetter(label: string, keys: readonly string[], props: readonly string[] = []): unknown {
    const isMoved = (key: string) =>
      this.nodes.some(({ type }, index) => {
        const { follows = {} } = WIDGETS.get(type)?.props[key] ?? {};
        const isMeant = props.includes(key) || Object.keys(follows).some((field) => keys.includes(field));
        return isMeant && !isSame(this.values[index]?.[key], defaults(type)[key]);
      });
    const moved = [...new Set(this.values.flatMap((values) => Object.keys(values)))].filter(isMoved);
    const isSet = this.nodes.some(({ style }) => keys.some((key) => style?.[key] !== undefined));
    const reset = () => void this.stage.change<typeof wireframeChanges, 'resetstyle'>('resetstyle', { ids: this.ids, keys, props: moved });
    return html`<button type="button" class="qz-btn is-wide" ?disabled=${!isSet && moved.length === 0} @click=${reset}>${label}</button>`;
  }

  /** The texts of a choice. A list is filled anew for each other object. */
  options(
    key: string,
    labels: readonly string[],
    values: readonly string[] = labels.map((_, index) => `${index}`),
  ): Readonly<Record<string, string>> {
    const sign = JSON.stringify([key, values, labels]);
    const options = optionsMade.get(sign) ?? Object.fromEntries(values.map((value, index) => [value, labels[index] || `${index + 1}`]));
    if (optionsMade.size > 500) optionsMade.clear();
    optionsMade.set(sign, options);
    return options;
  }

  /** The names of a list's items, while these widgets are selected. */
  names(key: string): ItemNames {
    const { names } = panelStateOf(this.stage);
    const sign = `${this.ids} ${key}`;
    const known = names.get(sign) ?? new ItemNames();
    names.set(sign, known);
    return known;
  }

  /** The widgets as they are stored now, which may be later than they were drawn. */
  get stored(): WireframeNode[] {
    return this.stage.work.document.nodes.filter(({ id }) => this.ids.includes(id));
  }
}
