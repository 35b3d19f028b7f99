/*
 * Draws a tree as HTML cards over one SVG path, in two passes. The first builds a template: the
 * picker of flavours, or one card for each listed node, with the list kept in diagram.listed. The
 * second, arrangeNodes, needs those cards in the page, because it measures their heights, has
 * placeTree work out positions and lines from them, and writes the results as styles. It therefore
 * belongs after a render, and again whenever a card may have changed its height, as typing in a
 * name or a picture that has just loaded can do.
 */
import { html, nothing, svg, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { colorOr, getContrastColor } from '#common/utils/colours.ts';
import { comesFrom } from '#common/utils/focus.ts';
import { commandButton } from '#common/widgets/command.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import type { TreeNode } from '#contract/powerups/tree-diagram.ts';
import { type FlavourKey, flavours, nodeColors, statusOf } from '#contract/powerups/tree-flavours.ts';
import { fill, inlineStyle } from '../../components/base/properties.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import { branchCommands } from '../tree/branch-commands.ts';
import { dragBranch } from '../tree/drag-branch.ts';
import { collect, type Listed, placeTree } from '../tree/place-tree.ts';
import { nodeLink, siteOrigin } from './links.ts';
import type { QZ_TreeDiagram_ID } from './QZ_TreeDiagram_ID.ts';

/**
 * The title lies outside the canvas, so arrangeNodes adds this to the height of the tree or of the
 * picker.
 */
export const titleHeight = 40;
/** The space around the tree, and its least height. */
const [margin, lowest] = [28, 320];

/** A title over the tree; an empty one offers the flavours. */
export function drawTreeDiagram(diagram: QZ_TreeDiagram_ID, root: TreeNode | undefined): TemplateResult {
  const { writing, title, text, treeTheme, isReadonly } = diagram;
  const write = (text: string) => text !== title && diagram.setTitle(text);
  const [line = ''] = diagram.borderColors;
  const colors = `--accent: ${diagram.flavour.accent}; --line: ${colorOr(line, 'var(--tree-line)')}`;
  const isDark = treeTheme === 'dark';
  // A click on a node, a button or a field has its own meaning; one on the ground clears the
  // selection by selecting the empty id.
  const deselect = (event: Event) => comesFrom(event, '.tree-node, button, input') || diagram.selectNode('');
  // Without a root a reader gets the starter tree, since the picker is of use only to somebody who
  // may edit.
  return html`<div class="tree is-${treeTheme}" data-theme=${isDark ? 'dark' : 'light'} style=${colors} @click=${deselect}>
    <i class="tree-ground" style=${inlineStyle(fill.css(diagram))}></i>
    <header>${icon('hierarchy')}${writing.title('title', { label: 'Title', text: text || title, write }, title, 2)}</header>
    ${root || isReadonly ? drawNodes(diagram, root ?? diagram.starter) : drawPicker(diagram)}
  </div>`;
}

/** What a new tree may become. */
function drawPicker(diagram: QZ_TreeDiagram_ID): TemplateResult {
  const card = (
    key: FlavourKey,
  ) => html`<button class="tree-flavour" style="--accent: ${flavours[key].accent}" @click=${() => diagram.pickFlavor(key)}>
    <svg viewBox="0 0 96 48" aria-hidden="true"><path d=${pictures[key]} /></svg>
    <b>${flavours[key].label}</b><span>${flavours[key].description}</span>
  </button>`;
  return html`<div class="tree-picker" role="group" aria-label="Choose a tree">
    ${(Object.keys(flavours) as FlavourKey[]).map(card)}
    <button class="qz-btn" @click=${() => diagram.openImport()}>${icon('upload')}Start from a file, a text or a web site</button>
  </div>`;
}

/**
 * Each path is drawn for the 96 by 48 box of the picker's svg. The Record type makes a flavour
 * without a picture fail to compile.
 */
const pictures: Readonly<Record<FlavourKey, string>> = {
  orgchart: 'M36 4h24v10h-24zM48 14v10M18 34v-10h60v10M48 24v10M6 34h24v10h-24zM36 34h24v10h-24zM66 34h24v10h-24z',
  wbs: 'M36 4h24v8h-24zM48 12v6M22 24v-6h52v6M10 24h24v7h-24zM62 24h24v7h-24zM14 31v10h6M66 31v10h6M20 37h16v7h-16zM72 37h16v7h-16z',
  sitemap:
    'M34 3h28v16h-28zM34 8h28M48 19v6M20 31v-6h56v6M8 31h24v14h-24zM8 35h24M36 31h24v14h-24zM36 35h24M64 31h24v14h-24zM64 35h24M48 25v6',
};

function drawNodes(diagram: QZ_TreeDiagram_ID, root: TreeNode): TemplateResult {
  const { folded, designType, treeTheme, isReadonly, presence } = diagram;
  const origin = siteOrigin(root);
  const listed = collect(root, folded);
  // arrangeNodes works from this very list, so the cards and their places come from the same walk
  // through the tree.
  diagram.listed = listed;
  const press = (press: PointerEvent) => presence.isOpen && dragBranch(diagram as never, press);
  const node = (each: Listed<TreeNode>) => {
    // The children stay out of the fields that the guard compares. Otherwise a change deep in the
    // tree would draw all the nodes above it again; a card needs only their count.
    const { id, children, ...fields } = each.node;
    const { selectedId, heldId, landing } = diagram;
    const state = {
      isSelected: id === selectedId,
      isHeld: id === heldId,
      zone: landing?.dropId === id ? landing.zone : '',
      isFolded: folded.has(id) && children.length > 0,
      count: children.length,
      color: fields.backgroundColor || colorOf(each, treeTheme),
      link: nodeLink(fields, origin),
    };
    // While there is no field for this node, drawNode shows the name as a heading instead.
    const field = diagram.writing.field(`node ${id}`, {
      label: 'Name',
      text: fields.name,
      wraps: true,
      write: (name) => diagram.change('updateNode', { id, node: { name } }),
      next: () => diagram.addChildNode(id),
      ended: () => diagram.endNode(id),
      takeItems: (items) => diagram.writeList(id, items),
    });
    // guard compares these one by one by identity, so the fields go in as JSON text: a new object
    // with equal fields leaves the card alone. Whatever drawNode shows must have its part here, or
    // the card keeps its old look.
    const parts = [JSON.stringify(fields), each.number, each.depth, ...Object.values(state), designType, isReadonly, field !== undefined];
    return guard(parts, () => drawNode(diagram, each, state, field));
  };
  return html`<div class="tree-scroll ${diagram.isFitted ? '' : 'qz-scroll'}">
    <div class="tree-canvas" role="tree" aria-label=${diagram.title} @pointerdown=${press} @input=${() => arrangeNodes(diagram)}>
      <svg aria-hidden="true">${svg`<path />`}</svg>
      ${repeat(listed, ({ node }) => node.id, node)}
    </div>
  </div>`;
}

/**
 * What a card shows beyond the fields of its node. The values are spread into the parts of the
 * guard, so they must stay primitives; a new object or array would count as a change at each
 * render.
 */
interface State {
  readonly isSelected: boolean;
  readonly isHeld: boolean;
  readonly zone: string;
  readonly isFolded: boolean;
  /**
   * Direct children only. A folded node shows this number on its button, and 0 leaves the button
   * out.
   */
  readonly count: number;
  readonly color: string;
  readonly link: string;
}

/**
 * The class for each zone of a drop. The empty zone of a node that is no target finds nothing here
 * and adds no class.
 */
const landings: Readonly<Record<string, string>> = { before: 'td-drop-before', after: 'td-drop-after', child: 'td-droptarget' };

/**
 * Runs only when a part of the guard has changed. Until then the handlers keep the node of the
 * last drawing, whose fields equal the present ones but whose children may be older, so most of
 * them pass on the id alone.
 */
function drawNode(diagram: QZ_TreeDiagram_ID, { node, depth, number }: Listed<TreeNode>, state: State, field: unknown): TemplateResult {
  const { id, name, role, department, owner, note, image, imageType, blocks, blockVisibility } = node;
  const { flavour, isReadonly } = diagram;
  const status = statusOf(flavour, node.status);
  const picture = image && shownAddress(image);
  const select = ({ target, detail }: MouseEvent) => {
    // Buttons and the name field handle their own clicks; without this, folding a node would
    // select it as well.
    if ((target as Element).closest('button, textarea')) return;
    // A double click arrives as two clicks, with detail 1 and then 2: the first selects the node,
    // the second opens its name for writing.
    if (detail === 2) diagram.startInlineRename(id);
    else diagram.selectNode(id);
  };
  const lines = [role, department, owner].filter(Boolean);
  // An empty result leaves out the class and the style together, so no contrast is asked for a
  // colour that is not there.
  const color = colorOr(state.color, '');
  const fold = html`<button class="tree-fold" aria-label=${state.isFolded ? `Open ${name}` : `Fold ${name}`} aria-expanded=${!state.isFolded}
    @click=${() => diagram.toggleFold(id)}>${state.isFolded ? state.count : icon('minus')}</button>`;
  const tools = html`<div class="qz-float tree-tools" role="toolbar" aria-label="Node">
    ${commandButton(branchCommands.addBelow, diagram)}${commandButton(branchCommands.addBeside, diagram)}
    ${toolButton('Edit', 'adjustments-horizontal', () => diagram.editNode(id))}
    ${commandButton(branchCommands.delete, diagram)}
  </div>`;
  // Depth counts from 0 at the root, aria-level from 1. A picture asks for a redraw once loaded,
  // because the card's height isn't final before that.
  return html`<article class="tree-node ${landings[state.zone] ?? ''}" data-id=${id} role="treeitem" aria-label=${name} aria-level=${depth + 1}
    aria-selected=${state.isSelected} ?data-selected=${state.isSelected} ?data-held=${state.isHeld} @click=${select}>
    <div class="tree-card ${color ? 'is-coloured' : ''}" style=${color ? `--fill: ${color}; --ink: ${getContrastColor(color)}` : ''}>
      ${picture ? html`<img class="is-${imageType || 'image'}" src=${picture} alt="" draggable="false" @load=${() => diagram.redraw()} />` : nothing}
      <div class="tree-words">
        ${field ?? html`<h3>${flavour.isNumbered && number ? html`<span class="tree-number">${number}</span>` : nothing}${name}</h3>`}
        ${lines.map((line) => html`<p>${line}</p>`)}
        ${status ? html`<p class="tree-status"><i style="background: ${status.color}"></i>${status.label}</p>` : nothing}
        ${note ? html`<p class="tree-note">${note}</p>` : nothing}
      </div>
      ${state.link ? html`<button class="tree-link" aria-label="Open ${state.link}" title=${state.link} @click=${() => diagram.openLink(node)}>${icon('external-link')}</button>` : nothing}
      ${
        blocks.length > 0 && blockVisibility
          ? html`<ul class="tree-sections">${blocks.map((block) => html`<li style="background: ${colorOr(block.background, '')}">${block.name}</li>`)}</ul>`
          : nothing
      }
    </div>
    ${state.count > 0 ? fold : nothing}${state.isSelected && !isReadonly && !field ? tools : nothing}
  </article>`;
}

/** Empty for the plain look. In the theme of branches each main branch has a colour, which its nodes share. */
function colorOf({ depth, number }: Listed<TreeNode>, theme: string): string {
  if (theme !== 'branches' || depth === 0) return '';
  // parseInt stops at the first dot, so 3 and 3.2.1 both give 3 and take the colour at index 2.
  // The remainder leaves out the last colour: with n colours, branch n starts again at the first.
  return nodeColors[(Number.parseInt(number, 10) - 1) % (nodeColors.length - 1)] ?? '';
}

/** Gives each node its place, and answers the size that the whole needs. All heights are read before anything is written. */
export function arrangeNodes(diagram: QZ_TreeDiagram_ID): ContentSize {
  const { ground, listed, flavour } = diagram;
  const canvas = ground.querySelector<HTMLElement>('.tree-canvas');
  const [root] = listed;
  // No canvas means that the picker shows or nothing is in the page yet; 260 stands in until the
  // picker can be measured.
  if (!canvas || !root)
    return { width: 660, height: titleHeight + (ground.querySelector<HTMLElement>('.tree-picker')?.offsetHeight ?? 260) };
  const elements = Array.from(canvas.querySelectorAll<HTMLElement>('.tree-node'));
  // Reading a height after writing a style would make the browser lay out the page anew, once for
  // each card.
  const heights = new Map(elements.map((element) => [element.dataset.id ?? '', element.offsetHeight]));
  const { places, width, height, lines } = placeTree(root.node, listed, (id) => heights.get(id) ?? 0, flavour.stackLeaves);
  // A tree 200 wide and 100 high gets a canvas of 320 by 156: 200 + 56 is below the least width,
  // so left becomes 60 and centres the tree.
  const whole = { width: Math.max(lowest, width + 2 * margin), height: height + 2 * margin };
  const left = (whole.width - width) / 2;
  for (const element of elements) {
    const place = places.get(element.dataset.id ?? '');
    if (!place) continue;
    const [x, y] = [`${place.x + left}px`, `${place.y + margin}px`];
    // Styles are written only where they differ, so a second run over an unchanged tree leaves the
    // cards untouched.
    if (element.style.left !== x) element.style.left = x;
    if (element.style.top !== y) element.style.top = y;
    element.classList.toggle('td-stacked', place.isStacked);
  }
  const path = canvas.querySelector('path');
  if (path?.getAttribute('d') !== lines) path?.setAttribute('d', lines);
  Object.assign(canvas.style, { width: `${whole.width}px`, height: `${whole.height}px` });
  // The cards have this shift added to their places, but the path keeps the coordinates of
  // placeTree; the two properties hand the same shift to the stylesheet.
  canvas.style.setProperty('--left', `${left}px`);
  canvas.style.setProperty('--top', `${margin}px`);
  return { width: whole.width, height: whole.height + titleHeight };
}
