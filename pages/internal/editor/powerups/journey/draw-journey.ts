/*
 * Turns a journey into Lit templates: a table with the stages across the top and one row per
 * section, whose cells show text, a picture, icons or the faces of a graph. Drawing only reads the
 * journey; clicks go back through the map, which selects a place, opens its panel or makes a
 * change. Places are written into data attributes and found again from the element that was hit.
 * The line of a graph is laid over its row from computed pixels, so the sizes handed to the styles
 * have to be those used in graph-line.ts.
 */
import { html, nothing, svg, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { markup } from '#common/templates.ts';
import { colorOr, getContrastColor } from '#common/utils/colours.ts';
import { isPlainIcon } from '#contract/artwork.ts';
import {
  cellMarkup,
  getContrastYIQ,
  type Journey,
  type JourneyCell,
  type JourneyIcon,
  type JourneySection,
  type JourneyStage,
  levelOf,
  newSectionColor,
  newStageColor,
} from '#contract/powerups/journey.ts';
import { border, corners, fill, inlineStyle, shadow } from '../../components/base/kind.ts';
import { recolour } from '../../components/base/recolouring.ts';
import { cellWords } from './cell-words.ts';
import { faceSize, graphEdge, graphPath, graphPoints, levelHeight } from './graph-line.ts';
import { hearInputMethod } from './hear-input-method.ts';
import { templateList } from './journey-template-names.ts';
import { isSamePlace, type JourneyPlace, journeyPlaceOf } from './places.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

/** The stages above, then a row for each section. */
export function drawJourney(map: QZ_CustomerJourney_ID, journey: Journey): TemplateResult {
  const { stages, sections, stageName = '', stageColor = '' } = journey;
  const style = inlineStyle(fill.css(map), border.css(map), corners.css(map), shadow.css(map), { color: map.fontColor });
  const width = map.columnWidth;
  const title = { id: '', stage: stageName, color: stageColor };
  // Buttons act for themselves, so a click on one selects nothing. A section can be selected by a
  // reader too, a stage just by somebody who may write, and a click on a cell selects nothing
  // here.
  const press = ({ target }: Event) => {
    const place = (target as Element).closest('button') ? undefined : journeyPlaceOf(target as Element);
    if (place?.kind === 'section' || (place?.kind === 'stage' && !map.isReadonly)) map.select(place);
  };
  // A double click opens the panel of the place that was hit, cells included, but only while the
  // map is in use.
  const edit = ({ target }: Event) => {
    const place = (target as Element).closest('button') ? undefined : journeyPlaceOf(target as Element);
    if (place && map.presence.isInUse) void map.edit(place);
  };
  // Two columns come on top of the stages, the names at the left and the button for a new stage at
  // the right: 3 stages at 200 px make 5 columns and 1000 px. Stages and sections are keyed by id,
  // so that one that moves takes its elements along.
  return html`<div class="journey qz-scroll" style=${style} ?data-fitted=${map.isFitted || map.isPicture}>
    <div class="journey-table ${map.isReadonly ? 'is-readonly' : ''}" style="--column: ${width}px; --columns: ${stages.length + 2}"
      @click=${press} @dblclick=${edit} @focusin=${hearInputMethod}>
      <div role="table" aria-label=${map.kindTitle}>
      <div class="journey-row journey-stages" role="row">
        ${drawHead(map, title)}${repeat(
          stages,
          ({ id }) => id,
          (stage) => drawHead(map, stage),
        )}
        <div class="journey-add" role="columnheader"><button class="qz-btn is-plain" @click=${() => map.addStage()}>${icon('plus')}Add stage</button></div>
      </div>
      ${repeat(
        sections,
        ({ id }) => id,
        (section) => drawSection(map, section, stages, width),
      )}
      </div>
      <div class="journey-add">
        <button class="qz-btn is-plain" data-kind="newsection" @click=${() => void map.edit({ kind: 'newsection' })}>${icon('plus')}Add section</button>
      </div>
      ${stages.length + sections.length === 0 && !map.isReadonly ? drawStart(map) : nothing}
    </div>
  </div>`;
}

/** Beneath the first column while there is nothing else. */
function drawStart(map: QZ_CustomerJourney_ID): TemplateResult {
  const template = ([name, { label, icon: iconName }]: (typeof templateList)[number]) =>
    html`<button class="qz-btn is-large" @click=${() => void map.applyCJMTemplate(name)}>${icon(iconName)}${label}</button>`;
  return html`<div class="journey-start" role="group" aria-label="Start with a template">
    <header>Add stages and sections, or start with a journey that is there.</header>
    ${templateList.map(template)}
  </div>`;
}

const editButton = (map: QZ_CustomerJourney_ID, place: JourneyPlace, name: string) =>
  map.isReadonly
    ? nothing
    : html`<button class="qz-tool is-small" aria-label="Edit ${name}" tabindex="-1" @click=${() => void map.edit(place)}>${icon('dots')}</button>`;

/**
 * Draws a stage, and also the title above the section names, which comes in as a stage with an
 * empty id. Without a colour the title stays transparent, where a stage gets the colour of a new
 * one.
 */
function drawHead(map: QZ_CustomerJourney_ID, { id, stage = '', color }: JourneyStage): TemplateResult {
  const place = { kind: 'stage', stageId: id } as const;
  const ground = colorOr(color, id ? newStageColor : 'transparent');
  // No contrast can be worked out for a transparent ground, so its words take the colour around
  // them.
  const ink = ground === 'transparent' ? 'inherit' : getContrastYIQ(ground);
  return html`<div class="journey-head" role="columnheader" data-kind="stage" data-stage-id=${id} tabindex=${map.isReadonly ? nothing : 0}
    aria-label=${stage || nothing} aria-selected=${isSamePlace(map.selected, place)} style="--ground: ${ground}; --ink: ${ink}">
    <span dir="auto">${stage}</span>${editButton(map, place, stage)}
  </div>`;
}

function drawSection(map: QZ_CustomerJourney_ID, section: JourneySection, stages: readonly JourneyStage[], width: number): TemplateResult {
  const { id: sectionId, name = '', type, graphs = [] } = section;
  const place = { kind: 'section', sectionId } as const;
  const color = colorOr(section.color, newSectionColor);
  // The styles place the faces by the same numbers that graphPoints uses. With medium faces a
  // level is 28 + 12 = 40 px high, so the second face has its middle at 10 + 1.5 × 40 = 70 px; a
  // size changed on one side alone would take the line off the faces.
  const height = type === 'graph' ? `--edge: ${graphEdge}px; --face: ${faceSize(section)}px; --level: ${levelHeight(section)}px` : '';
  const cell = (stage: JourneyStage) => html`<div class="journey-cell is-${type}" role="cell" data-kind="cell" data-section-id=${sectionId}
    data-stage-id=${stage.id} tabindex=${map.isReadonly ? nothing : 0} aria-label="${name}, ${stage.stage ?? ''}" aria-description=${cellWords(section, stage.id) || 'empty'}>
    ${drawCell(map, section, stage)}
  </div>`;
  const levels =
    type === 'graph' && html`<span class="journey-levels">${graphs.map(({ label }) => html`<span dir="auto">${label}</span>`)}</span>`;
  return html`<div class="journey-row" role="row" style="--color: ${color}; ${height}">
    <div class="journey-name" role="rowheader" data-kind="section" data-section-id=${sectionId} tabindex=${map.isReadonly ? nothing : 0}
      aria-label=${name || nothing} aria-selected=${isSamePlace(map.selected, place)} style="--ink: ${getContrastColor(color)}">
      <span dir="auto">${name}</span>${editButton(map, place, name)}${levels || nothing}
    </div>
    ${type === 'graph' ? drawLine(section, stages, width) : nothing}
    ${repeat(stages, ({ id }) => id, cell)}
  </div>`;
}

function drawLine(section: JourneySection, stages: readonly JourneyStage[], width: number): TemplateResult {
  // With no levels or fewer than two stages there is no segment, so the path is an empty string
  // and the svg stays empty.
  const path = graphPath(graphPoints(section, stages, width), section.graphline);
  return html`<svg class="journey-line" data-line=${section.graphtype ?? 'solid'} style="stroke: ${colorOr(section.graphcolor, '#3F7CAC')}"
    aria-hidden="true">${path ? svg`<path d=${path} />` : nothing}</svg>`;
}

function drawCell(map: QZ_CustomerJourney_ID, section: JourneySection, stage: JourneyStage): unknown {
  const cell: Partial<JourneyCell> | undefined = section.items[stage.id];
  // A graph comes before the test for a missing cell, because its faces have to be there to choose
  // from when nothing is stored yet.
  if (section.type === 'graph') return drawFaces(map, section, stage);
  if (!cell) return nothing;
  if (section.type === 'text') return html`<div class="journey-text">${markup(cellMarkup(cell))}</div>`;
  if (section.type === 'image') return drawPicture(map, cell);
  const { icons = [], size = 'medium', labelPlacement = 'none', color } = cell;
  const one = (each: JourneyIcon) => html`<figure data-label=${labelPlacement}>
    ${drawJourneyIcon(map, each)}${labelPlacement !== 'none' && each.label ? html`<figcaption>${each.label}</figcaption>` : nothing}
  </figure>`;
  return html`<div class="journey-icons" style="--icon: ${iconWidth(size)}; color: ${colorOr(color, '#444444')}">
    ${repeat(icons, ({ id }) => id, one)}
  </div>`;
}

/**
 * Medium and any unknown size give 42 px.
 */
const iconWidth = (size: string) =>
  new Map([
    ['small', '32px'],
    ['large', '64px'],
  ]).get(size) ?? '42px';

function drawPicture(map: QZ_CustomerJourney_ID, { imgurl = '', label = '', labelPlacement = 'none' }: Partial<JourneyCell>): unknown {
  const address = imgurl && shownAddress(imgurl);
  const caption = labelPlacement !== 'none' && label ? html`<figcaption>${label}</figcaption>` : nothing;
  if (!address && caption === nothing) return nothing;
  // A picture that has come changes the height of its row.
  const fit = () => map.redraw();
  return html`<figure data-label=${labelPlacement}>
    ${address ? html`<img src=${address} alt=${label} draggable="false" @load=${fit} @error=${fit} />` : nothing}${caption}
  </figure>`;
}

/** The levels of the graph, with the point on one of them. */
function drawFaces(map: QZ_CustomerJourney_ID, section: JourneySection, { id: stageId }: JourneyStage): unknown {
  const { graphs = [], id: sectionId } = section;
  // The line asks levelOf as well, so the pressed face and the point agree also where no cell is
  // stored or its index is past the last level: both then take the first one.
  const chosen = levelOf(section, section.items[stageId]);
  const face = (level: JourneyIcon, num: number) => {
    // What is stored is the index of the level and not its id, so after a level is removed the
    // same number can mean another face.
    const choose = () => map.change('setcell', { sectionId, stageId, cell: { num } });
    return html`<button class="journey-face" aria-label=${level.label || `Level ${num + 1}`} aria-pressed=${num === chosen} ?disabled=${map.isReadonly}
      @click=${choose}>${drawJourneyIcon(map, level)}</button>`;
  };
  return repeat(graphs, ({ id }) => id, face);
}

/** Draws an icon in the colour of the text around it. A picture with colours of its own keeps them. */
export function drawJourneyIcon(map: QZ_CustomerJourney_ID, icon: JourneyIcon): TemplateResult {
  const file = map.iconFile(icon);
  // guard calls this again only when iconFile gives another file, so a redraw of the map keeps the
  // picture that is already in the page. While there is no file, the span stays empty.
  const draw = () => {
    const picture = file?.create();
    if (!file || !picture) return nothing;
    // Black becomes currentColor, which lets the icon follow the text colour set around it; for
    // other paints the callback gives undefined.
    recolour(picture, file.paints, (color) => (color === '#000000' ? 'currentColor' : undefined));
    picture.style.color = 'inherit';
    if (!isPlainIcon(icon.iconurl)) {
      picture.classList.add('has-own-colors');
      picture.style.position = '';
    }
    return picture;
  };
  return html`<span class="journey-icon">${guard([file], draw)}</span>`;
}
