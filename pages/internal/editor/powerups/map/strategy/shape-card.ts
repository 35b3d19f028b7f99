/*
 * Draws the card that opens on a shape, either to read it or to edit it. `shapeCard` places the
 * card and picks one of the two forms from `Opened`. Edits go straight to the map by the id of the
 * shape, so the form holds no state of its own and has nothing to save at the end. Done only
 * switches back to reading.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { type IconName, icon } from '#common/icons.ts';
import { dropDown, numberBox, type Property, textField, toolButton } from '#common/widgets/controls.ts';
import { pickEmoji } from '#common/widgets/emoji/pick-emoji.ts';
import type { LngLat } from '#contract/maps.ts';
import type { ShapeLook } from '#contract/powerups/strategy-map.ts';
import { isArea, isPath, isPoint, type MapShape, radiusInKm, SHAPE_COLORS, shapeMeasure } from '#contract/powerups/strategy-shapes.ts';
import { anchored, type Camera } from '../anchored.ts';
import { recolor } from '../recolor.ts';
import { strategyShapeColor, strategyShapeWidth } from './layers.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';
import { dashes } from './toolbar.ts';

/** The shape whose popup is open, and where it was pressed. */
export interface Opened {
  readonly id: string;
  /**
   * Used for areas and paths. The card of a marker or text goes by the coordinates of the shape.
   */
  readonly at: LngLat;
  readonly isEdited: boolean;
  /** The user could only read when the popup was opened. */
  readonly isReadonly: boolean;
}

/**
 * Typed by plain strings, so a lookup can miss although the compiler does not say so.
 */
export const TYPE_LABELS: Readonly<Record<string, string>> = {
  circle: 'Circle',
  zone: 'Zone',
  'freehand-zone': 'Freehand zone',
  arrow: 'Arrow',
  freehand: 'Freehand',
  marker: 'Marker',
  text: 'Text',
};

const wide = { width: 'wide' } as const;

export function shapeCard(map: QZ_StrategyMap_ID, shape: MapShape, opened: Opened, camera: Camera): TemplateResult {
  // A circle is ruled out by `isArea`, so its card stays where it was pressed.
  const isFace = isPoint(shape) && !isArea(shape);
  // Read from the shape at each drawing, so the card follows a marker that is moved.
  const at = isFace ? (shape.coordinates as LngLat) : opened.at;
  return html`<div class="map-anchor map-card-place" ${anchored(camera, at)}>
    <div class="map-card is-control ${isFace ? '' : 'is-close'}" role="dialog" aria-label=${titleOf(shape)}>
      ${opened.isEdited ? renderShapePopupEdit(map, shape, opened) : renderShapePopupView(map, shape, opened)}
    </div>
  </div>`;
}

const titleOf = ({ label, type }: MapShape) => label || TYPE_LABELS[type] || 'Shape';

function renderShapePopupView(map: QZ_StrategyMap_ID, shape: MapShape, { id, at }: Opened): TemplateResult {
  // Empty for shapes that have no measure, and the paragraph is then left out.
  const measure = shapeMeasure(shape);
  return html`<h3>${titleOf(shape)}</h3>
    ${toolButton('Close', 'x', () => map.closeShapePopup())}
    <p class="qz-line"><i class="map-swatch" style=${styleMap({ '--color': shape.color || '#333333' })}></i>${TYPE_LABELS[shape.type] ?? shape.type}</p>
    ${measure ? html`<p>${measure}</p>` : nothing}
    ${
      map.isReadonly
        ? nothing
        : html`<footer>
            <button class="qz-btn" @click=${() => map.openShapePopup(id, at, true)}>${icon('pencil')}Edit</button>${toolButton('Delete', 'trash', () => map.deleteShape(id))}
          </footer>`
    }`;
}

function renderShapePopupEdit(map: QZ_StrategyMap_ID, shape: MapShape, { id, at }: Opened): TemplateResult {
  // Ties one field of the look to a control. The type parameter binds name and value together, so
  // a width cannot be given a text.
  const property = <Name extends keyof ShapeLook>(
    name: Name,
    value: NonNullable<ShapeLook[Name]>,
  ): Property<NonNullable<ShapeLook[Name]>> => ({
    value,
    write: (value) => map.editShape(id, { [name]: value }),
    // The third argument marks a passing value, such as a colour still being chosen, as opposed to
    // the one that `write` settles on.
    preview: (value) => map.editShape(id, { [name]: value }, true),
  });
  // `stored` looks the shape up again when it is called, since the `shape` of this drawing may be
  // out of date by then. A shape that has been deleted gives an empty text.
  const label = { ...property('label', shape.label ?? ''), stored: () => map.findShape(id)?.label ?? '' };
  const radius = property('radiusKm', radiusInKm(shape));
  // Serves both the submit event and Enter in an input. Cancelling the event keeps the browser
  // from sending the form, and on Enter also from submitting it a second time. The popup is opened
  // anew without the `true` that the Edit button passes.
  const done = (event: Event) => {
    event.preventDefault();
    map.openShapePopup(id, at);
  };
  // The field has written its value by then.
  const press = (event: KeyboardEvent) => event.key === 'Enter' && event.target instanceof HTMLInputElement && done(event);
  // The same fallbacks as on the map, so a shape without a colour or width shows here what is
  // really drawn.
  const color = strategyShapeColor(shape);
  // `currentTarget` is taken at once, because the browser clears it after the event has been
  // handled.
  const pickColor = ({ currentTarget }: Event) => {
    const { write, preview = write } = property('color', color);
    recolor(currentTarget as HTMLElement, { label: 'Colour', color, palette: SHAPE_COLORS, preview, write });
  };
  const line = () => html`${dropDown('Line style', property('dash', shape.dash ?? 'solid'), dashes)}
    ${numberBox('Width', property('width', strategyShapeWidth(shape)), { min: 1, max: 20, decimals: 0, unit: 'px' })}`;
  // The colour button has its own type, as a plain button would submit the form. Done has none and
  // submits on purpose.
  return html`<form class="strategy-form" @submit=${done} @keydown=${press}>
    ${textField(shape.type === 'text' ? 'Text' : 'Label', label, wide)}
    ${shape.type === 'circle' ? numberBox('Radius', radius, { min: 0.01, max: 20_000, unit: 'km', ...wide }) : nothing}
    ${isArea(shape) || isPath(shape) ? line() : nothing} ${shape.type === 'marker' ? faceButtons(map, id) : nothing}
    <footer class="qz-line">
      <button type="button" class="qz-tool" aria-label="Colour" aria-haspopup="dialog" style=${styleMap({ '--color': color })} @click=${pickColor}>
        <i class="qz-swatch"></i></button
      >${toolButton('Delete', 'trash', () => map.deleteShape(id))}<span class="qz-grow"></span><button class="qz-btn is-main">Done</button>
    </footer>
  </form>`;
}

/** What a marker shows. */
function faceButtons(map: QZ_StrategyMap_ID, id: string): TemplateResult {
  // The icon is cleared along with its type because `paintDomMarker` prefers it, and the new emoji
  // would stay hidden behind it.
  const takeEmoji = (emoji: string) => map.editShape(id, { emoji, icon: null, iconType: null });
  const button = (label: string, name: IconName, pick: (anchor: HTMLElement) => unknown) =>
    html`<button type="button" class="qz-btn" @click=${({ currentTarget }: Event) => pick(currentTarget as HTMLElement)}>${icon(name)}${label}</button>`;
  // An emoji is written from here, while an icon or photo is only requested, with the pressed
  // button as the anchor.
  return html`<div class="qz-line" role="group" aria-label="Face">
    ${button('Emoji', 'mood-smile', (anchor) => pickEmoji(anchor, takeEmoji))}
    ${button('Icon', 'icons', (anchor) => map.requestPick(id, 'icon', anchor))}
    ${button('Photo', 'photo', (anchor) => map.requestPick(id, 'image', anchor))}
  </div>`;
}
