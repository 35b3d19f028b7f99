import './powerups.css';
import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { type ColorProperty, type Property, switchBox, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { colorTool } from '../../components/base/color-tool.ts';
import { type Generated, GeneratingToolbar } from '../../components/base/GeneratingToolbar.ts';
import { colorRow } from '../../components/base/kind.ts';
import { PropertiesPanel } from '../../components/base/PropertiesPanel.ts';
import { withoutOpacity } from '../../components/base/rows.ts';
import type { Settings } from '../../components/base/Settings.ts';

/** What the controls need of any power-up. */
export type Controlled = Generated & {
  readonly presence: { readonly isInUse: boolean; enter(): void };
  /** What the export menu offers: each label with what it does. */
  readonly exports?: Readonly<Record<string, () => unknown>>;
};

/** The quick toolbar of a power-up: after the kind's `controls()` come automatic size, export and entering. */
export class PowerUpToolbar<C extends Controlled> extends GeneratingToolbar<C> {
  /** What one might ask the AI for where nothing is yet. */
  protected readonly examples: readonly string[] = [];

  protected override requestFields(userPrompt: string, isConversion: boolean): object {
    return isConversion ? { userPrompt } : {};
  }

  override get content(): unknown[] {
    const [first, other] = this.components;
    const autoSize = first && autoSizeOf(first, (assign) => this.edit(assign));
    const presence = other ? undefined : first?.presence;
    const all = [
      autoSize && toggleButton('Auto size', autoSize, 'arrows-vertical'),
      first?.exports && toolButton('Export', 'download', (event) => showExports(event, first)),
      presence && !presence.isInUse && toolButton('Work inside', 'pencil', () => presence.enter()),
    ];
    return [...super.content, ...all.map((control) => control || '')];
  }

  protected override promptOptions(isNew: boolean): unknown {
    const items = this.examples.map((label) => ({ label, run: () => this.suggest(label) }));
    return isNew && items.length > 0 ? menuTool('Example prompts', 'bulb', items) : '';
  }
}

/** A toolbar that also asks whether what the AI writes shall have pictures. */
export class IllustratedToolbar<C extends Controlled> extends PowerUpToolbar<C> {
  protected override promptOptions(): unknown {
    return this.canIllustrate ? this.imagesToggle() : '';
  }

  protected override requestFields(userPrompt: string, isConversion: boolean): object {
    return { ...super.requestFields(userPrompt, isConversion), enableImages: this.enableImages && this.canIllustrate };
  }
}

/** The full panel, with the same controls as the toolbar. */
export class PowerUpPanel<C extends Controlled> extends PropertiesPanel<C> {
  override get content(): unknown[] {
    const [first, other] = this.components;
    const autoSize = first && autoSizeOf(first, (assign) => this.edit(assign));
    const buttons = (powerUp: C) => [
      !other &&
        html`<button class="qz-btn" ?disabled=${powerUp.presence.isInUse} @click=${() => powerUp.presence.enter()}>${icon('pencil')}Work inside</button>`,
      powerUp.exports
        ? html`<button class="qz-btn" aria-haspopup=${Object.keys(powerUp.exports).length > 1 ? 'menu' : nothing} @click=${(event: Event) => showExports(event, powerUp)}>${icon('download')}Export</button>`
        : '',
      !other &&
        html`<button class="qz-btn ${powerUp.exports ? 'is-wide' : ''}" ?disabled=${this.editor.focusMode} @click=${() => this.editor.enterFocusMode(powerUp)}>${icon('arrows-maximize')}Focus mode</button>`,
    ];
    return [
      ...super.content,
      autoSize ? switchBox('Auto size', autoSize, { width: 'wide' }) : '',
      first ? buttons(first).map((button) => button || '') : '',
    ];
  }
}

/** All take the opposite of what the first one has. */
function autoSizeOf(first: object, edit: (assign: (component: object) => void) => void): Property<boolean> | undefined {
  if (!('autoSize' in first)) return undefined;
  return { value: first.autoSize === true, write: (autoSize) => edit((component) => Object.assign(component, { autoSize })) };
}

/** A file has the last letters of what is being written. Where there is one way out, that opens at once. */
function showExports({ currentTarget }: Event, { exports = {} }: Controlled): void {
  const items = Object.entries(exports).map(([label, run]) => ({ label, run: () => void storeUnfinished().then(run) }));
  const [only, other] = items;
  if (only && !other) only.run();
  else openMenu(currentTarget as HTMLElement, items);
}

/** A button that opens a menu, for the full panel. */
export const wideMenuButton = (label: string, items: MenuItem[]): TemplateResult =>
  html`<button class="qz-btn is-wide" aria-haspopup="menu" @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items)}>${label}</button>`;

export const menuTool = (label: string, name: IconName, items: MenuItem[]): TemplateResult =>
  toolButton(label, name, ({ currentTarget }) => openMenu(currentTarget as HTMLElement, items));

/** The colours that a kind offers in both of its panels. */
export type Colors = readonly (readonly [label: string, icon: IconName, property: Property<string>])[];

export const colorRows = (colors: Colors): unknown[] => colors.map(([label, , property]) => colorRow(label, property));

export const colorTools = (colors: Colors): unknown[] => colors.map((color) => colorTool(...color));

/** What the documents of all that are selected have in common. */
export function documentProperty<C extends Controlled, Value>(
  panel: Settings<C>,
  read: (powerUp: C) => Value,
  assign: (powerUp: C, value: Value) => unknown,
): Property<Value> {
  const [value, other] = new Set(panel.components.map(read));
  const each = (value: Value) => (powerUp: C) => void assign(powerUp, value);
  return {
    value: other === undefined ? value : undefined,
    write: (value) => panel.edit(each(value)),
    preview: (value) => panel.preview(each(value)),
  };
}

/** A property for a colour without opacity, which a document keeps as "#rrggbb". */
export const opaqueColor = (property: Property<string>): ColorProperty => {
  const { write, preview } = property;
  const small = { write: (color: string) => write(color.toLowerCase()), preview: (color: string) => preview?.(color.toLowerCase()) };
  return withoutOpacity({ ...property, ...small });
};

export const documentColor = <C extends Controlled>(
  panel: Settings<C>,
  read: (powerUp: C) => string,
  assign: (powerUp: C, color: string) => unknown,
): ColorProperty => opaqueColor(documentProperty(panel, read, assign));

export function downloadText(text: string, name: string): void {
  const type =
    { json: 'application/json', csv: 'text/csv', ics: 'text/calendar', md: 'text/markdown' }[name.slice(name.lastIndexOf('.') + 1)] ??
    'text/plain';
  downloadWithNotice(new Blob([text], { type: `${type};charset=utf-8` }), name);
}
