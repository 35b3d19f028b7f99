import { html } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { capitalizeWords } from '#common/utils/text.ts';
import { noteColours } from '#contract/note-colours.ts';
import { noteValues } from '#editor/components/base/note-values.ts';
import { cards } from './cards.ts';
import { offeredComps } from './registry.ts';
import type { TopbarController } from './TopbarController.ts';

const heading = (width: number, fontSize: number) => ({
  text: 'Heading',
  fontSize,
  fontWeight: 'bold',
  esize: { width, height: Math.ceil(fontSize * 1.3) },
});

const textStyles: Record<string, readonly [label: string, name: IconName, values: object]> = {
  h1: ['Heading 1', 'h-1', heading(390, 48)],
  h2: ['Heading 2', 'h-2', heading(300, 36)],
  h3: ['Heading 3', 'h-3', heading(250, 30)],
  text: ['Text', 'letter-t', {}],
  sketchytext: ['Handwriting', 'writing', { fontType: 'Architects Daughter', isGoogleFontUsed: true }],
};

/** Sticky notes by their colour, and texts by their style. The next click on the board places what is picked. */
export function stationeryMenu(topbar: TopbarController): unknown {
  const item = (label: string, look: string, type: string, values: object, content: unknown, color = '') =>
    html`<button
      class=${look}
      style="--color: ${color}"
      aria-label=${label}
      data-tooltip
      @click=${() => topbar.draw(type, values)}
      @pointerdown=${(event: PointerEvent) => topbar.drag(event, type, values)}
    >
      ${content}
    </button>`;
  return html`<div class="board-stationery">
    ${Object.entries(noteColours).map(([name, color]) => item(`${capitalizeWords(name)} note`, 'qz-note-pick', 'QZ_Note2', noteValues(color), '', color))}
    <i class="qz-split"></i>
    ${Object.values(textStyles).map(([label, name, values]) => item(label, 'qz-tool', 'QZ_Text', values, icon(name, 'large')))}
  </div>`;
}

const drawnKinds = [
  'QZ_Rectangle2',
  'QZ_Circle2',
  'QZ_Ellipse2',
  'QZ_Rhombus',
  'QZ_Triangle2',
  'QZ_ChatBubble',
  'QZ_Callout',
  'QZ_Line2',
  'QZ_Arrowa',
  'QZ_Arrow2',
  'QZ_CurvedArrow',
  'QZ_ArrowPath',
];

/** The next drag on the board draws what is picked. */
export function shapesMenu(topbar: TopbarController): unknown {
  const { editor } = topbar;
  const connect = async () => {
    editor.makeWayForTool();
    await (await editor.use('connectionController'))?.connectByPicking();
  };
  const shapes = drawnKinds.flatMap((type) => offeredComps().find(({ n }) => n === type) ?? []);
  return html`${cards(topbar, shapes, (type) => topbar.draw(type))}
    ${editor.isEditing ? html`<button class="qz-row board-connect" @click=${connect}>${icon('route')}Connect two shapes</button>` : ''}`;
}

export const framesMenu = (topbar: TopbarController): unknown => cards(topbar, offeredComps('frames'), (type) => topbar.addFrame(type));
