/*
 * Opens the editing stage for one wireframe and ties its tools, panels and menus to the selection.
 * The scene reads and draws through the wireframe, while the stage asks the callbacks below for
 * their content whenever it draws them. These callbacks share the stage, the scene and the data
 * sheet, which come into being one after another, so what runs early must cope with those that are
 * not there yet.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { Stage } from '#stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import type { WireframeScreen } from './document/screen.ts';
import { cropSection, widgetPictureTools } from './pictures.ts';
import { DataSheet } from './properties/DataSheet.ts';
import { panelStateOf } from './properties/SelectedWidgets.ts';
import { widgetProperties } from './properties.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';
import { severalTools } from './several-tools.ts';
import { stackItems, stackTools } from './stack-actions.ts';
import { WidgetDrawer } from './WidgetDrawer.ts';
import { widgetTools } from './WidgetTool.ts';
import { WireframeScene } from './WireframeScene.ts';

/** Lets the user work inside a wireframe. */
export function openWireframe(wireframe: QZ_Wireframe_ID): Stage<WireframeScreen> {
  const { canvas } = wireframe;
  const scene = new WireframeScene({
    arranged: (document) => wireframe.arranged(document),
    draw: (screen, moving) => wireframe.drawScreen(screen, moving),
    elementOf: (id) => canvas.elementOf(id),
    hasBlocks: () => wireframe.textStyle === 'blocks',
    hideWords: (words) => canvas.hideWords(words),
  });
  const showDrawer = ({ currentTarget }: Event) => {
    // The drawer gets the arranged document, as the properties do, so both work from the same
    // places and sizes.
    if (wireframe.document) new WidgetDrawer(wireframe, stage, wireframe.arranged(wireframe.document)).open(currentTarget as HTMLElement);
  };
  const hasSelection = () => stage.selection.ids.length > 0;
  // Stays undefined until the stage exists, because the sheet is built on it; the callbacks
  // therefore reach it with a question mark.
  let sheet: DataSheet | undefined;
  const stage: Stage<WireframeScreen> = openStage<WireframeScreen>(wireframe as never, scene, {
    label: 'Wireframe tools',
    tools: () => [
      // The toolbar is drawn once before there is a stage.
      wireframe.stage ? widgetTools(wireframe.stage) : nothing,
      html`<button class="qz-tool" aria-label="Add a widget" aria-haspopup="dialog" @click=${showDrawer}>${icon('plus')}</button>`,
    ],
    properties: () =>
      wireframe.document && hasSelection()
        ? [cropSection(stage, scene), widgetProperties(stage, wireframe.arranged(wireframe.document), (id) => sheet?.open(id))]
        : undefined,
    // Follows the same condition as the properties, so the tool for the sections does not stand
    // over an empty panel.
    propertiesTools: () => (hasSelection() ? panelStateOf(stage).sections.tool() : undefined),
    panel: () => sheet?.panel(),
    // Text editing is offered when at least one selected widget has words, but it opens the first
    // of the selection.
    selectionTools: () => [
      stage.selection.ids.some((id) => scene.hasWords(id))
        ? toolButton('Edit text', 'cursor-text', () => stage.open(stage.selection.ids[0] ?? ''))
        : nothing,
      widgetPictureTools(wireframe, stage, scene),
      stackTools(stage),
    ],
    bar: () => (stage.selection.things.length > 1 ? severalTools(stage) : undefined),
    menuItems: () => stackItems(stage),
  });
  scene.pasteOther = (data) => {
    // Without a pointer over the stage there is no place, and the paste is left to choose its own.
    const at = stage.pointer && stage.view.toDrawing(stage.pointer);
    const pictures = [...(data?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    // Words that were copied elsewhere are no widgets: the last copy comes.
    if (pictures.length > 0) void wireframe.pastePictures(pictures, at);
    else stage.clipboard.pasteLast(at);
    // Reports the paste as handled in both cases, with pictures or without.
    return true;
  };
  sheet = new DataSheet(stage);
  return stage;
}
