/*
 * Draws one launcher button for each family of kinds, and the popover of cards behind it. Clicking
 * a card hands its kind to the editor as the mode and closes the popover; a press on it can also
 * begin a drag. The buttons keep no state of their own: at each draw they read the mode back from
 * the editor.
 */
import { html, nothing, render, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

interface ToolMenu {
  readonly id: string;
  readonly label: string;
  readonly icon: IconName;
  /**
   * In the order of the cards. A kind that the component list does not offer is left out.
   */
  readonly kinds: readonly string[];
}

const menus: readonly ToolMenu[] = [
  {
    id: 'qzGroupedShapesMenu',
    label: 'Shapes',
    icon: 'triangle-square-circle',
    kinds: [
      'QZ_CheckBox2',
      'QZ_RadioButton2',
      'QZ_Circle2',
      'QZ_ImageComp',
      'QZ_Button2',
      'QZ_Rectangle2',
      'QZ_Text',
      'QZ_Ellipse2',
      'QZ_Rhombus',
      'QZ_Triangle2',
    ],
  },
  {
    id: 'qzGroupedArrowMenu',
    label: 'Lines and arrows',
    icon: 'arrow-up-right',
    kinds: ['QZ_VRuler2', 'QZ_HRuler2', 'QZ_Line2', 'QZ_Arrowa', 'QZ_ArrowPath', 'QZ_Arrow2', 'QZ_CurvedArrow'],
  },
  {
    id: 'qzGroupedAnnotationMenu',
    label: 'Notes and callouts',
    icon: 'note',
    kinds: [
      'QZ_Section',
      'QZ_DiagramFrame',
      'QZ_Note2',
      'QZ_Callout',
      'QZ_VerticalBracket_html',
      'QZ_Tooltip',
      'QZ_Hotspot_html',
      'QZ_ChatBubble',
    ],
  },
  {
    id: 'qzQuickLaunchMenu',
    label: 'Tables and charts',
    icon: 'chart-bar',
    kinds: [
      'QZ_AdvancedDataGrid',
      'QZ_PieChart2',
      'QZ_HorizontalLineChart',
      'QZ_HorizontalBarChart',
      'QZ_VerticalBarChart',
      'QZ_AreaChart',
    ],
  },
];

/** A button for each family of kinds. What is picked there is drawn with the next drag on the page, and a click places it. */
export const toolMenus = (editor: EditorController): TemplateResult[] =>
  menus.map((menu) => {
    // With 'QZ_Line2' as the mode, "Lines and arrows" is pressed and the other buttons are not.
    const isDrawing = editor.compMode !== null && menu.kinds.includes(editor.compMode);
    return html`<button
      id=${menu.id}
      class="qz-tool"
      aria-label=${menu.label}
      aria-haspopup="dialog"
      aria-pressed=${isDrawing}
      @click=${({ currentTarget }: Event) => void open(editor, menu, currentTarget as HTMLElement)}
    >
      ${icon(menu.icon)}
    </button>`;
  });

async function open(editor: EditorController, { label, kinds }: ToolMenu, button: HTMLElement): Promise<void> {
  const list = await editor.use('componentList');
  const element = popoverElement(label, 'launcher-kinds');
  // The focus moves last, so that the canvas has the keys whatever closing the popover does to the
  // focus.
  const pick = (event: Event) => {
    editor.selectCompMode(event);
    closePopover(button);
    focusCanvas(editor.canvas.holder);
  };
  const card = (type: string) => {
    const item = list?.offered(type);
    if (!list || !item) return nothing;
    const key = list.keyOf(item);
    return html`<button
      class="qz-element"
      data-comp=${type}
      @click=${pick}
      @pointerdown=${(event: PointerEvent) => editor.dragThisComp(event, editor.inFidelity(type))}
    >
      ${list.drawingOf(item, draw)}
      <span class="qz-clip">${item.l}${key ? html` <span class="qz-key" aria-hidden="true">${key.toUpperCase()}</span>` : nothing}</span>
    </button>`;
  };
  // Each drawing is handed this function too, and can call it to have the cards rendered again
  // into the same element. The cards may name it above this line because none is made before the
  // first call.
  const draw = () => void render(kinds.map(card), element);
  draw();
  // Opened only after the first draw, so the cards are already in it.
  openPopover(button, element);
}
