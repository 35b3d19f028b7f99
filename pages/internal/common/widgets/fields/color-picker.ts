/*
 * Lets the user choose a colour in a popover beside a button. The page has one `ColorPicker`, made
 * at the first opening and given a button, property and palette at each. Its state is one colour
 * in hue, saturation, brightness and alpha; the plane, sliders, fields and swatches change it
 * through `preview` or `write`, which pass the hex code on and draw everything again. A previewed
 * colour is written on release, or at the latest when the signal of the popover aborts.
 */
import { colord, type HsvaColor } from 'colord';
import { html, nothing, render, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { styleMap } from 'lit/directives/style-map.js';
import { clamp } from '#contract/clamp.ts';
import { colorLabel } from '../../utils/color-name.ts';
import { restShortcuts, wakeShortcuts } from '../canvas-focus.ts';
import { focusByArrow } from '../lists/arrow-keys.ts';
import { placeBesideWork } from '../place-beside-work.ts';
import { closePopovers, openPopover } from '../popover.ts';
import { toolButton } from './choices.ts';
import { colorNotation, hexOf, hsvOf } from './color-notation.ts';
import { edits, settled } from './edit.ts';
import { numberBox } from './number-box.ts';
import type { ColorProperty, Property } from './property.ts';
import { recentColors, rememberColor } from './recent-colors.ts';
import { focusFirst } from './slider.ts';

/** The favourite colours that every picker offers; the module that keeps them fills this in. */
export const favouriteColors: {
  colors: readonly string[];
  add?: (color: string) => unknown;
  manage?: () => unknown;
} = { colors: [] };

/**
 * Colours that belong together, such as those of a brand. One set shows at the top of every picker; the feature that has them fills this
 * in.
 */
export const colorSets: {
  sets: readonly { readonly id: string; readonly name: string; readonly colors: readonly string[] }[];
  /** The id of the set that shows. */
  shown?: string;
  /** Brings the others up to date. */
  load?: () => Promise<unknown>;
  /** What makes a new set, for a user who may. */
  create?: { readonly label: string; run(): unknown } | undefined;
} = { sets: [] };

/**
 * Rows of eight, the same number that `swatches` gives to `focusByArrow`; with rows of another
 * length the up and down keys would change the column.
 */
export const commonColors = [
  ...['#FFFFFF', '#E5E9E7', '#C1C8C5', '#8B9490', '#5A635F', '#3A4340', '#1F2925', '#000000'],
  ...['#E5484D', '#F2803D', '#F5C542', '#4CB782', '#2BA6B8', '#3B82F6', '#7C5CE0', '#D6499B'],
  ...['#FBD5D6', '#FDE0CC', '#FCEFC4', '#D0EEDF', '#CBEAEE', '#D3E3FD', '#E2DAF9', '#F6D3E7'],
];

/** Opens the one colour picker of the page beside a button, which shows the colour as `--color`. The signal ends with it, after the last colour was written. */
export function openColorPicker(
  button: HTMLElement,
  label: string,
  property: ColorProperty,
  palette: readonly string[] = commonColors,
): AbortSignal | undefined {
  picker ??= new ColorPicker();
  return picker.open(button, label, property, palette);
}

let picker: ColorPicker | undefined;

class ColorPicker {
  private readonly element = Object.assign(document.createElement('div'), { className: 'qz-popover qz-color-picker', role: 'dialog' });
  private button!: HTMLElement;
  private property!: ColorProperty;
  private palette: readonly string[] = [];
  /**
   * Kept in these parts and not as a hex code, since black and greys have no hue: a drag down to
   * black and back keeps the hue it began with.
   */
  private color: HsvaColor = { h: 0, s: 0, v: 0, a: 1 };
  /**
   * True from a preview until the write that settles it. Release, keyup and closing all ask it, so
   * one change is not written twice.
   */
  private isPreviewed = false;

  constructor() {
    const { element } = this;
    // These two events bubble, unlike `focus` and `blur`, so one pair of listeners serves the
    // controls that are drawn later.
    element.addEventListener('focusin', restShortcuts);
    element.addEventListener('focusout', wakeShortcuts);
  }

  open(button: HTMLElement, label: string, property: ColorProperty, palette: readonly string[]): AbortSignal | undefined {
    this.button = button;
    this.property = property;
    this.palette = palette;
    this.color = hsvOf(property.value ?? '#000000');
    this.element.ariaLabel = label;
    this.draw();
    // The sets may arrive after the picker was closed; then there is nothing to draw.
    void colorSets.load?.().then(() => this.element.isConnected && this.draw());
    const closed = openPopover(button, this.element);
    if (closed) placeBesideWork(this.element, button);
    const before = this.hex;
    // A colour still in preview is written first. Of all that was tried only the last colour is
    // remembered, and not if it is the one the picker opened with.
    const end = () => {
      if (this.isPreviewed) this.write();
      if (this.hex !== before) rememberColor(this.hex);
    };
    // Added before the signal is returned, so it runs ahead of a listener that the caller adds.
    closed?.addEventListener('abort', end, { once: true });
    return closed;
  }

  private get hex(): string {
    return hexOf(colord(this.color));
  }

  private preview(change: Partial<HsvaColor>): void {
    Object.assign(this.color, change);
    this.button.style.setProperty('--color', this.hex);
    this.isPreviewed = true;
    this.property.preview?.(this.hex);
    this.draw();
  }

  /**
   * Without an argument it writes the colour as it stands, which ends a preview. The mark is
   * cleared before the property hears of it: should that close the picker, the closing finds
   * nothing left to write.
   */
  private write(change: Partial<HsvaColor> = {}): void {
    Object.assign(this.color, change);
    this.button.style.setProperty('--color', this.hex);
    this.isPreviewed = false;
    this.property.write(this.hex);
    this.draw();
  }

  /**
   * For a property that takes no transparency the alpha goes back to 1: `#FF000080` is written as
   * `#FF0000`. It is an arrow function because `draw` hands it on without its object.
   */
  private pick = (color: string): void => this.write({ ...hsvOf(color), ...(this.property.isOpaque && { a: 1 }) });

  private part(name: keyof HsvaColor): Property<number> {
    return {
      value: this.color[name],
      preview: (value) => this.preview({ [name]: value }),
      write: (value) => this.write({ [name]: value }),
    };
  }

  private draw(): void {
    const { hex, color } = this;
    const opaque = hex.slice(0, 7);
    // Has no `preview`, so a half-typed code changes nothing until it is entered.
    const hexField = { value: hex, write: this.pick };
    const opacity = this.part('a');
    // Alpha runs from 0 to 1 and this field from 0 to 100: 0.504 shows as 50, and 25 is written as
    // 0.25.
    const percent = {
      value: Math.round(color.a * 100),
      preview: (value: number) => opacity.preview?.(value / 100),
      write: (value: number) => opacity.write(value / 100),
    };
    const hasOpacity = !this.property.isOpaque;
    // Lit keeps the elements and changes what differs, so focus and pointer capture outlast a
    // redraw in the middle of a drag.
    render(
      html`
        ${this.plane()} ${range('Hue', this.part('h'), 360, `${Math.round(color.h)}°`, 'is-hue')}
        ${hasOpacity ? range('Opacity', opacity, 1, `${percent.value}%`, 'is-alpha', opaque) : nothing}
        <div class="qz-line">
          <label class="qz-field qz-grow"
            ><input
              aria-label="Colour code"
              data-passing
              spellcheck="false"
              .value=${settled(hexField, colorNotation)}
              @focus=${edits(hexField, colorNotation)} /></label
          >${hasOpacity ? numberBox('Opacity in per cent', percent, { icon: 'droplet-half-2', max: 100, decimals: 0, typedUnit: '%' }) : nothing}
          ${'EyeDropper' in window ? toolButton('Pick from the screen', 'color-picker', this.pickFromScreen) : nothing}
        </div>
        ${this.sets()} ${this.favourites()}
        ${this.swatches('Colours', this.palette)} ${recentColors().length ? this.swatches('Recent', recentColors()) : nothing}
      `,
      this.element,
    );
  }

  private sets(): unknown {
    const { sets, shown } = colorSets;
    // A dialog is about something else, perhaps about a new set.
    const create = this.button.closest('dialog') ? undefined : colorSets.create;
    // An id that no set has falls back to the first set.
    const set = sets.find(({ id }) => id === shown) ?? sets[0];
    const begin = () => {
      closePopovers();
      create?.run();
    };
    const action = create ? html`<button type="button" @click=${begin}>${create.label}</button>` : nothing;
    if (!set) return create ? this.swatches('Brand', [], action) : nothing;
    const choose = ({ currentTarget }: Event) => {
      colorSets.shown = (currentTarget as HTMLSelectElement).value;
      this.draw();
    };
    const choice = html`<select class="qz-select" aria-label="Colours of" @change=${choose}>
      ${sets.map(({ id, name }) => html`<option value=${id} ?selected=${id === set.id}>${name}</option>`)}
    </select>`;
    return this.swatches(set.name, set.colors, action, sets.length > 1 ? choice : set.name);
  }

  private favourites(): unknown {
    const { colors, add, manage } = favouriteColors;
    if (!add && colors.length === 0) return nothing;
    // Waits for the adding to end, as the list is read again only by drawing.
    const addThis = async () => {
      await add?.(this.hex);
      this.draw();
    };
    const actions = html`<span class="qz-line">
      ${add && html`<button type="button" @click=${addThis}>Add</button>`}
      ${manage && colors.length > 0 ? html`<button type="button" @click=${() => manage()}>Manage</button>` : nothing}
    </span>`;
    return this.swatches('Favourites', colors, actions);
  }

  /** Saturation to the right, brightness to the top. */
  private plane(): TemplateResult {
    const { h, s, v } = this.color;
    // Serves press and move alike. Capture keeps the moves coming beyond the edge, and a move
    // without it is mere hovering. On a plane 200 wide and 100 high, a point 50 from the left and
    // 20 from the top gives saturation 25 and brightness 80.
    const follow = (event: PointerEvent) => {
      const plane = event.currentTarget as HTMLElement;
      if (event.type === 'pointerdown') plane.setPointerCapture(event.pointerId);
      if (!plane.hasPointerCapture(event.pointerId)) return;
      const { left, top, width, height } = plane.getBoundingClientRect();
      this.preview({ s: percentOf(event.clientX - left, width), v: 100 - percentOf(event.clientY - top, height) });
    };
    // Goes on from the values of the last drawing, which are up to date because `preview` draws
    // again. Other keys, such as Tab, keep their own effect.
    const step = (event: KeyboardEvent) => {
      const [right, up] = steps[event.key] ?? [];
      if (right === undefined || up === undefined) return;
      event.preventDefault();
      this.preview({ s: percentOf(s + right, 100), v: percentOf(v + up, 100) });
    };
    // `lostpointercapture` comes after a release as well as after a cancelled drag, so both write.
    // With `keyup` a held key writes once, however many steps it previewed.
    return html`<div
      class="qz-color-plane"
      role="slider"
      tabindex="0"
      autofocus
      aria-label="Saturation and brightness"
      aria-valuenow=${Math.round(s)}
      aria-valuetext="Saturation ${Math.round(s)}%, brightness ${Math.round(v)}%"
      style="--hue: ${h}; --x: ${s}%; --y: ${100 - v}%; --color: ${this.hex.slice(0, 7)}"
      @pointerdown=${follow}
      @pointermove=${follow}
      @lostpointercapture=${() => this.isPreviewed && this.write()}
      @keydown=${step}
      @keyup=${() => this.isPreviewed && this.write()}
    ></div>`;
  }

  private swatches(title: string, colors: readonly string[], action: unknown = nothing, head: unknown = title): TemplateResult {
    // With no match `findIndex` gives -1, and the first swatch becomes the one that Tab stops at.
    const current = Math.max(
      0,
      colors.findIndex((color) => color.toUpperCase() === this.hex),
    );
    const swatch = (color: string, index: number) =>
      html`<button
        type="button"
        class="qz-swatch"
        style=${styleMap({ '--color': color })}
        data-tooltip
        aria-label=${colorLabel(color)}
        aria-pressed=${live(String(color.toUpperCase() === this.hex))}
        tabindex=${index === current ? 0 : -1}
        @click=${() => this.pick(color)}
      ></button>`;
    return html`<div class="qz-swatches" role="toolbar" aria-label=${title} @keydown=${(event: KeyboardEvent) => focusByArrow(event, 8)}>
      <div class="qz-swatches-head">${head}${action}</div>
      ${colors.map(swatch)}
    </div>`;
  }

  private pickFromScreen = async (): Promise<void> => {
    const dropper = new (Reflect.get(window, 'EyeDropper') as new () => { open(): Promise<{ sRGBHex: string }> })();
    // The promise rejects when the user leaves by Escape.
    const picked = await dropper.open().catch(() => undefined);
    if (picked) this.pick(picked.sRGBHex);
  };
}

const steps: Record<string, [right: number, up: number]> = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, 1], ArrowDown: [0, -1] };

const percentOf = (part: number, whole: number) => clamp((part / whole) * 100, 0, 100);

const plain = { toText: String, toValue: Number };

/**
 * Starts at 0 and has 360 steps: one degree for the hue, 1/360 for the opacity. `settled` and
 * `edits` get the same property and notation, since the first hands both to the edit that the
 * second began.
 */
const range = (label: string, property: Property<number>, max: number, text: string, look: string, color = '') =>
  html`<input
    type="range"
    class="qz-color-range ${look}"
    aria-label=${label}
    aria-valuetext=${text}
    max=${max}
    step=${max / 360}
    style="--color: ${color}"
    .value=${settled(property, plain)}
    @pointerdown=${focusFirst}
    @focus=${edits(property, plain)}
  />`;
