import './stage.css';
import { html, nothing, type SVGTemplateResult, svg } from 'lit';
import { middleOf, type TurnedBox } from './boxes.ts';
import type { GuideMatches } from './GuideLines.ts';
import { handleSize, handlesFor } from './handles.ts';
import type { Thing } from './Scene.ts';
import type { Stage } from './Stage.ts';
import { cursorOf } from './sides.ts';

/** The overlay of a drawing: outlines, handles, guides, the marquee, and the text that is being written. */
export function overlay<Document>(stage: Stage<Document>, [across, down]: GuideMatches): SVGTemplateResult {
  const { selection, scene, hovered, band, writing, way } = stage;
  const group = selection.openGroup === undefined ? undefined : scene.find(selection.openGroup);
  const [pointed, written] = [hovered, writing.id].map((id) => (id === undefined ? undefined : scene.find(id)));
  return svg`
    ${outline({ ...scene.ground, angle: 0 }, 'is-ground')}${group ? outline(group, 'is-open') : nothing}${pointed && !selection.ids.includes(pointed.id) ? outline(around(stage, pointed), 'is-hovered') : nothing}
    ${stage.mode?.marks() ?? nothing}
    <g style=${way ? `translate: ${way.x}px ${way.y}px` : nothing}>${selected(stage)}</g>
    ${stage.mode || stage.held ? nothing : (scene.marks?.(stage) ?? nothing)}${hosted(stage)}
    ${band ? outline({ ...band, angle: 0 }, 'is-band') : nothing}
    ${across.guides.map(({ at, from, to }) => guide(at, from, at, to))}${down.guides.map(({ at, from, to }) => guide(from, at, to, at))}
    ${
      written
        ? svg`<foreignObject class="stage-writing" x=${written.x} y=${written.y} width=${written.width} height=${written.height}
            transform=${turnOf(written)}>${html`${writing.field}`}</foreignObject>`
        : nothing
    }`;
}

/** A pixel outside of all that it draws. */
function around<Document>({ scene, view }: Stage<Document>, thing: Thing): TurnedBox {
  const { x, y, width, height } = scene.drawnBox?.(thing.id) ?? thing;
  const gap = view.px(1);
  return { x: x - gap, y: y - gap, width: width + 2 * gap, height: height + 2 * gap, angle: thing.angle };
}

/** Marks the container that the dragged things would be dropped into. */
function hosted<Document>({ host, scene }: Stage<Document>): unknown {
  const holder = host?.parent === undefined ? undefined : scene.find(host.parent);
  const line = host?.line;
  return [
    holder ? outline(holder, 'is-hovered') : nothing,
    line ? svg`<line class="stage-slot" x1=${line.x1} y1=${line.y1} x2=${line.x2} y2=${line.y2} />` : nothing,
  ];
}

/** The outlines before a drag: while things are moved, they stay as they were and go along. */
const before = new WeakMap<Stage<never>, unknown>();

/** Others may have given the things another place, from which they are moved now. */
export function outlineAnew<Document>(stage: Stage<Document>): void {
  before.delete(stage as unknown as Stage<never>);
  if (stage.way) selected(stage);
}

function selected<Document>(stage: Stage<Document>): unknown {
  const { selection, scene, way, held, writing, view } = stage;
  const key = stage as unknown as Stage<never>;
  const present = way && before.get(key);
  if (present) return present;
  const { things, box } = selection;
  const [only, other] = things;
  const single = only && !other && !only.isGroup ? only : undefined;
  // A tool draws wherever it is pressed. Cropping is done by the handles.
  const hasTool = stage.mode !== undefined && !stage.mode.pull;
  const isFixed = hasTool || (held !== undefined && !way) || writing.id !== undefined || selection.movable.length === 0;
  const handles = box && !isFixed && (single || !scene.keepsSizes) ? handlesFor(box, view, single, !scene.isUpright, scene.sidesOf) : [];
  const px = view.px(1);
  const size = handleSize * px;
  const angle = box?.angle ?? 0;
  const drawn = [
    // The field of a text has an outline of its own, which grows with the words.
    things.map((thing) => (thing.id === writing.id ? nothing : outline(thing, thing.isLocked ? 'is-locked' : ''))),
    other && box ? outline(box) : nothing,
    handles.map(({ side, x, y }) =>
      side
        ? svg`<rect class="stage-handle" data-side=${side} x=${x - size / 2} y=${y - size / 2} width=${size} height=${size} rx=${2 * px}
            transform=${`rotate(${angle} ${x} ${y})`} style="cursor: ${cursorOf(side, angle + view.angle)}" />`
        : svg`<circle class="stage-handle" data-turns cx=${x} cy=${y} r=${size / 1.6} />`,
    ),
  ];
  before.set(key, drawn);
  return drawn;
}

function outline(thing: TurnedBox, look = ''): SVGTemplateResult {
  const { x, y, width, height } = thing;
  return svg`<rect class="stage-outline ${look}" x=${x} y=${y} width=${width} height=${height} transform=${turnOf(thing)} />`;
}

const guide = (x1: number, y1: number, x2: number, y2: number) => svg`<line class="stage-guide" x1=${x1} y1=${y1} x2=${x2} y2=${y2} />`;

function turnOf(box: TurnedBox): string | typeof nothing {
  const { x, y } = middleOf(box);
  return box.angle ? `rotate(${box.angle} ${x} ${y})` : nothing;
}
