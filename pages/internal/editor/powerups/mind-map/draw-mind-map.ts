/*
 * Draws a mind map in two passes. First, lit renders topics, labels, arrows and empty SVG paths
 * without any position; then arrangeMap measures the elements, has placeMap work out the places,
 * and writes coordinates and path data into the DOM. The passes find each other's elements by the
 * ids in the data attributes, so both must use the same ones. Arranging has to follow rendering,
 * because it reads real sizes, and it leaves `placed` and `middle` on the map. Typing in a field
 * arranges again by itself, without a new render.
 */
import { html, nothing, svg, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { colorOr } from '#common/utils/colours.ts';
import { comesFrom } from '#common/utils/focus.ts';
import { commandItem } from '#common/widgets/command.ts';
import { openMenu } from '#common/widgets/menu.ts';
import {
  branchSides,
  colorsOfBranches,
  type MindMap,
  sidesOfBranches,
  type Topic,
  type TopicArrow,
  type TopicSummary,
} from '#contract/powerups/mind-map.ts';
import { inlineStyle } from '../../components/base/properties.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import { dragBranch } from '../tree/drag-branch.ts';
import { collect, type Listed } from '../tree/place-tree.ts';
import { bendArrow } from './bend-arrow.ts';
import { mindMapCommands } from './commands.ts';
import { topicLook } from './looks.ts';
import { placeMap } from './place-map.ts';
import type { QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

/** The space around the map, and its least size. */
const [margin, narrowest, lowest] = [36, 400, 200];

/**
 * Topics and branch paths are keyed by id, so lit keeps the elements of a topic when others come,
 * go or change places, along with the positions that arrangeMap wrote on them. The first topic is
 * the root, which has no branch leading to it, hence the slice(1).
 */
export function drawMindMap(map: QZ_MindMap_ID, document: MindMap): TemplateResult {
  const { nodeData: root, arrows, summaries } = document;
  const { mindmapTheme: theme, presence } = map;
  const topics = topicsIn(map, root);
  // One topic at most carries the buttons, and none does while a topic is held.
  const withTools = map.heldId === '' ? map.firstChosen : undefined;
  const shown = new Set(topics.map(({ node }) => node.id));
  // An arrow needs both of its ends unfolded to be drawn. Summaries are not filtered here:
  // arrangeMap hides the label and empties the bracket of one that gets no place.
  const isShown = ({ from, to }: TopicArrow) => shown.has(from) && shown.has(to);
  const press = (press: PointerEvent) => presence.isOpen && dragBranch(map as never, press);
  const deselect = (event: Event) => {
    // Clicks on topics, labels and arrows bubble up to here as well. Without this test they would
    // undo the selection that their own handlers have just made.
    if (comesFrom(event, '.tree-node, .map-label, .map-arrow, button, textarea')) return;
    map.startLink('');
    map.selectNode('');
  };
  const isDark = theme === 'dark';
  return html`<div class="mind-map is-${theme || 'default'} ${map.linkFrom ? 'is-linking' : ''} ${map.isFitted ? 'is-growing' : ''}" data-theme=${isDark ? 'dark' : 'light'} @click=${deselect}>
    <div class="map-scroll ${map.isFitted ? '' : 'qz-scroll'}">
      <div class="tree-canvas map-canvas" role="tree" aria-label=${root.topic} @pointerdown=${press} @input=${() => arrangeMap(map)}>
        <svg aria-hidden="true">
          ${repeat(
            topics.slice(1),
            ({ node }) => node.id,
            ({ node, color }) => svg`<path data-branch=${node.id} style="--branch: ${color}" />`,
          )}
          ${summaries.map(({ id }) => svg`<path class="map-bracket" data-summary=${id} />`)}
        </svg>
        ${repeat(
          topics,
          ({ node }) => node.id,
          (topic) => guardTopic(map, topic, withTools),
        )}
        ${summaries.map((summary) => drawLabel(map, 'summary', summary))}
        ${arrows.filter(isShown).map((arrow) => drawArrow(map, arrow))}
      </div>
    </div>
  </div>`;
}

/** All topics that are not folded away, as they look beside the others. */
export function topicsIn({ layout, folded }: QZ_MindMap_ID, root: Topic): readonly ShownTopic[] {
  const listed = collect(root, folded);
  const [sideOf, colors] = [sidesOfBranches(root), colorsOfBranches(root)];
  /** The colours of the topics above the present one. A branch without a colour of its own has that of its parent. */
  const above: string[] = [];
  // Relies on parents being listed before their children, because `above` is filled along the way.
  return listed.map((each) => {
    const { node, depth } = each;
    // parseInt stops at the first character that is no digit, so 2.1.3 gives 2 and finds
    // root.children[1], the main branch that the topic hangs on. Without leading digits the index
    // is NaN and `main` stays empty.
    const main = root.children[Number.parseInt(each.number, 10) - 1]?.id ?? '';
    const isLeft = layout === 'left' || (layout === 'center' && sideOf.get(main) === branchSides.left);
    // A topic at depth 3 without a colour of its own falls back to above[2], which its parent set
    // last. Main branches take theirs from colorsOfBranches instead, and the root has nothing
    // above it and falls back to an empty string.
    const color = depth === 1 ? colorOr(colors.get(main), '') : colorOr(node.branchColor, above[depth - 1] ?? '');
    above[depth] = color;
    // A topic without children does not count as folded, even if its id is still in the set.
    return { ...each, isLeft, color, isFolded: folded.has(node.id) && node.children.length > 0 };
  });
}

interface ShownTopic extends Listed<Topic> {
  readonly isLeft: boolean;
  readonly color: string;
  readonly isFolded: boolean;
}

const landings: Readonly<Record<string, string>> = { before: 'td-drop-before', after: 'td-drop-after', child: 'td-droptarget' };

/**
 * Redraws a topic just when one of `parts` differs from the last render. Anything that drawTopic
 * reads while drawing must therefore be among them, or the topic keeps its old look.
 */
function guardTopic(map: QZ_MindMap_ID, shown: ShownTopic, withTools: string | undefined): unknown {
  // The children are taken out because they are topics with guards of their own. With them in the
  // comparison, a change deep in a branch would redraw all topics above it; their number is enough
  // here.
  const { id, children, ...fields } = shown.node;
  const { chosen, heldId, landing, linkFrom, layout, isReadonly, isPicture } = map;
  const state = {
    isChosen: chosen.includes(id),
    isOnly: chosen.length === 1 && chosen[0] === id && heldId === '',
    hasTools: withTools === id,
    isHeld: id === heldId,
    zone: landing?.dropId === id ? `${landings[landing.zone]} ${landing.side === undefined ? '' : `is-side-${landing.side}`}` : '',
    isLinkStart: linkFrom === id,
    children: children.length,
  };
  const field = map.writing.field(`node ${id}`, {
    label: 'Topic',
    text: fields.topic,
    wraps: true,
    write: (topic) => map.write('settopic', { id, topic }),
    next: () => map.addChildNode(id),
    ended: () => map.endNode(id),
    takeItems: (items) => map.writeList(id, items),
    isAlwaysKept: true,
  });
  // guard compares entry by entry with ===. `fields` is a new object on each call and would always
  // differ, so its JSON text stands for it. Of the field, just its presence counts, so a topic
  // that is still being written is not redrawn because of it.
  const parts = [
    JSON.stringify(fields),
    shown.depth,
    shown.isLeft,
    shown.color,
    shown.isFolded,
    ...Object.values(state),
    layout,
    isReadonly,
    isPicture,
    field !== undefined,
  ];
  return guard(parts, () => drawTopic(map, shown, state, field));
}

/**
 * What drawTopic needs to know of the map about one topic. The values are plain strings, numbers
 * and booleans, so that guard can compare them; an object made anew for each render would defeat
 * it.
 */
interface State {
  readonly isChosen: boolean;
  readonly isOnly: boolean;
  readonly hasTools: boolean;
  readonly isHeld: boolean;
  readonly isLinkStart: boolean;
  readonly zone: string;
  readonly children: number;
}

/**
 * Draws one topic without a position. A field takes the place of the words, icons and link, while
 * picture and tags stay. The tools need a map that can be edited and no open field, and the
 * buttons for adding appear just when this topic alone is chosen.
 */
function drawTopic(map: QZ_MindMap_ID, { node, depth, isLeft, color, isFolded }: ShownTopic, state: State, field: unknown): TemplateResult {
  const { id, topic, image, hyperLink } = node;
  const { layout, isReadonly } = map;
  // The order matters: a link in progress takes the click before any selecting, except on the
  // topic that it starts from. `map.linkFrom` is read at the click, so a link begun at another
  // topic works without redrawing this one. On a double click, the first click has already
  // selected the topic.
  const press = ({ target, detail, shiftKey, ctrlKey, metaKey }: MouseEvent) => {
    if ((target as Element).closest('button, textarea')) return;
    if (map.linkFrom && map.linkFrom !== id) map.join(map.linkFrom, id);
    else if (shiftKey || ctrlKey || metaKey) map.toggleChosen(id);
    else if (detail === 2) map.startInlineRename(id);
    else map.selectNode(id);
  };
  const [icons, tags] = [textsIn(node.icons), textsIn(node.tags)];
  // A picture needs an address, a width and a height. Otherwise `source` is empty and `size`,
  // which may then hold "undefinedpx", goes unused.
  const source = image?.url && image.width && image.height ? shownAddress(String(image.url)) : '';
  const size = {
    width: `${image?.width}px`,
    height: `${image?.height}px`,
    objectFit: /^(contain|cover|fill|none|scale-down)$/.test(image?.fit ?? '') ? image?.fit : undefined,
  };
  // While folded, the button shows the number of direct children, not of all topics beneath. The
  // root gets it just while folded, so it can be opened here but not folded.
  const fold = html`<button class="tree-fold map-fold" aria-label=${isFolded ? `Open ${topic}` : `Fold ${topic}`} aria-expanded=${!isFolded}
    @click=${() => map.toggleFold(id)}>${isFolded ? state.children : icon('minus')}</button>`;
  // The click bubbles to the topic, where `press` ignores it because it comes from a button.
  const link = hyperLink
    ? html`<button class="tree-link map-link" aria-label="Open ${hyperLink}" title=${hyperLink}
        @click=${() => qz_main.openURL?.(String(hyperLink), true)}>${icon('external-link')}</button>`
    : nothing;
  const where = layout === 'top' ? 'is-above' : isLeft ? 'is-left' : 'is-right';
  const stacked = layout === 'top' ? '' : 'td-stacked';
  // When the colour changes, lit sets the whole style attribute and so drops the left and top that
  // arrangeMap wrote; a new class text likewise drops is-in-left-half. Arranging after the render
  // restores both.
  return html`<article class="tree-node map-topic ${where} ${stacked} ${state.zone}" data-id=${id} role="treeitem" aria-label=${topic}
    aria-level=${depth + 1} aria-selected=${state.isChosen} ?data-selected=${state.isChosen} ?data-held=${state.isHeld}
    ?data-linked=${state.isLinkStart} style="--branch: ${color}" @click=${press}>
    <div class="topic-card ${source && Number(image?.height) > 32 ? 'has-picture' : ''}" style=${inlineStyle(topicLook(node.style))}>
      ${source ? html`<img src=${source} alt="" draggable="false" style=${inlineStyle(size)} />` : nothing}
      ${field ?? html`<span class="map-words" dir="auto">${icons.map((text) => html`<i class="map-icon">${text}</i>`)}${topic}${link}</span>`}
      ${tags.length > 0 ? html`<span class="map-tags">${tags.map((text) => html`<i>${text}</i>`)}</span>` : nothing}
    </div>
    ${state.children > 0 && (depth > 0 || isFolded) && !map.isPicture ? fold : nothing}
    ${isReadonly || field || !state.hasTools ? nothing : [state.isOnly ? hoverButtons(map, node) : nothing, more(map, state.isOnly)]}
  </article>`;
}

/** The buttons beside a topic, on the side that its children grow to. */
function hoverButtons(map: QZ_MindMap_ID, { id, image }: Topic): TemplateResult {
  const pick = ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLElement;
    if (image) map.change('removeimage', { id });
    else
      openMenu(button, [
        { label: 'Image', icon: 'photo', run: () => map.addImageToNode(id, 'image', button) },
        { label: 'Icon', icon: 'icons', run: () => map.addImageToNode(id, 'icon', button) },
      ]);
  };
  return html`<button class="map-hover" aria-label="Add a topic (Tab)" data-tooltip @click=${() => map.addChildNode(id)}>${icon('plus')}</button>
    <button class="map-hover is-second" aria-label=${image ? 'Remove Image' : 'Add Image/Icon'} data-tooltip @click=${pick}>${icon(image ? 'photo-off' : 'photo')}</button>`;
}

/** The menu of the selected topics. A toolbar would lie on its neighbours. */
function more(map: QZ_MindMap_ID, isOnly: boolean): TemplateResult {
  // The entries are made at the click, so the guard around the topic cannot leave them out of
  // date.
  const show = ({ currentTarget }: Event) =>
    openMenu(
      currentTarget as HTMLElement,
      mindMapCommands.map((command) => commandItem(command, map)),
    );
  return html`<button class="map-hover ${isOnly ? 'is-third' : ''}" aria-label="More" data-tooltip aria-haspopup="menu" @click=${show}>${icon('dots')}</button>`;
}

/** The words of a summary or an arrow. */
function drawLabel(map: QZ_MindMap_ID, kind: 'summary' | 'arrow', { id, label }: TopicSummary | TopicArrow): TemplateResult {
  // An arrow's label is sent as a partial arrow, just as bendArrow sends a single point.
  const write = (label: string) =>
    kind === 'arrow' ? map.write('updatearrow', { id, arrow: { label } }) : map.write('setsummary', { id, label });
  const field = map.writing.field(`${kind} ${id}`, { label: 'Label', text: label, wraps: true, write });
  const press = ({ detail }: MouseEvent) => (detail === 2 ? map.writePart({ kind, id }) : map.selectPart({ kind, id }));
  const isSelected = map.part?.kind === kind && map.part.id === id;
  return html`<div class="map-label is-${kind}" data-label=${id} ?data-selected=${isSelected} @click=${press}>${field ?? label}</div>`;
}

/**
 * Both paths get the same line from arrangeMap; the first one takes the clicks. The two handles
 * exist just while the arrow is selected and the map can be edited.
 */
function drawArrow(map: QZ_MindMap_ID, arrow: TopicArrow): TemplateResult {
  const { id } = arrow;
  const isSelected = map.part?.kind === 'arrow' && map.part.id === id;
  const select = () => map.selectPart({ kind: 'arrow', id });
  const bend = (end: 0 | 1) => (press: PointerEvent) => bendArrow(map, press, id, end);
  return html`<svg class="map-arrow" data-arrow=${id} ?data-selected=${isSelected} style=${inlineStyle(topicLook(arrow.style))}>
      <path class="map-arrow-reach" @click=${select} /><path />
    </svg>
    ${isSelected && !map.isReadonly ? [0, 1].map((end) => html`<i class="map-bend is-control" data-bend="${id} ${end}" @pointerdown=${bend(end as 0 | 1)}></i>`) : nothing}
    ${drawLabel(map, 'arrow', arrow)}`;
}

/**
 * Gives an empty list for anything but an array and drops entries that are empty or no strings:
 * ['a', '', 3] becomes ['a'].
 */
const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.flatMap((each) => (typeof each === 'string' && each ? [each] : [])) : [];

/** Gives everything its place, and answers the size that the whole needs. All sizes are read before anything is written. */
export function arrangeMap(map: QZ_MindMap_ID): ContentSize {
  const { ground, tree, document } = map;
  const canvas = ground.querySelector<HTMLElement>('.map-canvas');
  // Before the first render there is nothing to measure, so the least size is answered and the
  // map's `placed` and `middle` stay as they are.
  if (!canvas || !tree || !document) return { width: narrowest, height: lowest };
  const all = <Kind extends Element = HTMLElement>(selector: string) =>
    Array.from(canvas.querySelectorAll<Kind & HTMLOrSVGElement>(selector));
  const [topics, labels] = [all('.map-topic'), all('.map-label')];
  const sizes = new Map<string, ContentSize & { width: number; height: number }>();
  // Topics and labels share one map of sizes, as placeMap asks for both through the same sizeOf.
  // Writing styles between these reads would make the browser lay out the page again and again.
  for (const element of [...topics, ...labels])
    sizes.set(element.dataset.id ?? element.dataset.label ?? '', { width: element.offsetWidth, height: element.offsetHeight });
  const placed = placeMap({
    root: tree,
    folded: map.folded,
    direction: map.layout,
    sides: sidesOfBranches(tree),
    summaries: document.summaries,
    arrows: document.arrows,
    // An id without an element, such as an arrow into a folded branch, counts as having no size.
    sizeOf: (id) => sizes.get(id) ?? { width: 0, height: 0 },
  });
  map.placed = placed;
  const { box } = placed;
  // Nothing moves while somebody writes: the field may reach beyond the edge meanwhile.
  const isStill = map.isFitted && map.middle !== undefined && canvas.querySelector('.powerup-writing') !== null;
  // A box of 500 by 90 needs 572 by 162 with its margins, and the least height raises that to 572
  // by 200.
  const needed = {
    width: Math.max(narrowest, Math.ceil(box.width) + 2 * margin),
    height: Math.max(lowest, Math.ceil(box.height) + 2 * margin),
  };
  const whole = isStill ? { width: map.width, height: map.height } : needed;
  // Moves the box to the centre of the whole. With a width of 572 and a box from x = -100 that is
  // 500 wide, the shift is 36 + 100 = 136, so the left edge lands at 36, the margin.
  const middle = { x: Math.round((whole.width - box.width) / 2 - box.x), y: Math.round((whole.height - box.height) / 2 - box.y) };
  // The old origin is kept during writing, since a box that grows with the text would otherwise
  // shift every topic.
  const origin = (isStill && map.middle) || middle;
  map.middle = origin;
  // Compares with the live style, so unchanged places cost no write and those lost in a render are
  // noticed. An element without a place is hidden and loses its coordinates.
  const put = (element: HTMLElement, place: { x: number; y: number } | undefined) => {
    const [left, top] = place ? [`${place.x + origin.x}px`, `${place.y + origin.y}px`] : ['', ''];
    if (element.style.left !== left) element.style.left = left;
    if (element.style.top !== top) element.style.top = top;
    element.hidden = !place;
  };
  for (const element of topics) {
    const place = placed.topics.get(element.dataset.id ?? '');
    put(element, place);
    element.classList.toggle(
      'is-in-left-half',
      map.layout === 'top' && place !== undefined && place.x + place.width / 2 + origin.x < whole.width / 2,
    );
  }
  for (const element of labels)
    put(element, (placed.summaries.get(element.dataset.label ?? '') ?? placed.arrows.get(element.dataset.label ?? ''))?.label);
  // The templates leave `d` out, so lit does not overwrite what is set here. A missing line
  // empties the path.
  const draw = (path: Element, line = '') => path.getAttribute('d') !== line && path.setAttribute('d', line);
  for (const path of all<SVGPathElement>('[data-branch]')) draw(path, placed.branches.get(path.dataset.branch ?? ''));
  for (const path of all<SVGPathElement>('[data-summary]')) draw(path, placed.summaries.get(path.dataset.summary ?? '')?.bracket);
  for (const arrow of all<SVGSVGElement>('.map-arrow'))
    for (const path of arrow.children) draw(path, placed.arrows.get(arrow.dataset.arrow ?? '')?.line);
  for (const handle of all('.map-bend')) {
    // "a1 1" is split into the id a1 and the end 1, which picks handles[1].
    const [id = '', end = 0] = handle.dataset.bend?.split(' ') ?? [];
    put(handle, placed.arrows.get(id)?.handles[Number(end) as 0 | 1]);
  }
  Object.assign(canvas.style, { width: `${whole.width}px`, height: `${whole.height}px` });
  // Path data stay in the coordinates of placeMap, whereas `put` adds the origin to elements.
  // These properties make the same shift available to CSS.
  canvas.style.setProperty('--left', `${origin.x}px`);
  canvas.style.setProperty('--top', `${origin.y}px`);
  return whole;
}
