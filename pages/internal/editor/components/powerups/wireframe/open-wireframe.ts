/*
 * Opens the stage on which the widgets of a wireframe are selected and changed. The scene reaches
 * the wireframe and its canvas through callbacks, and the stage gets functions for its tools,
 * properties, panel and menu. These look up the document and the selection each time they run, so
 * they follow later changes. Edits to the selected widgets go back through the stage.
 */
import { html, nothing } from 'lit';
import { icon } from '../../../../common/icons.ts';
import { lastingAddress } from '../../../../common/media/picture-address.ts';
import { toolButton } from '../../../../common/widgets/controls.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import type { changes } from './document/changes.ts';
import type { Screen } from './document/screen.ts';
import { picProp } from './drawing/registry.ts';
import { DataSheet } from './properties/DataSheet.ts';
import { stateOf } from './properties/Selected.ts';
import { widgetProperties } from './properties.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';
import { stackItems, stackTools } from './stack-actions.ts';
import { WidgetDrawer } from './WidgetDrawer.ts';
import { WireframeScene } from './WireframeScene.ts';

/** Lets the user work inside a wireframe. */
export function openWireframe(wireframe: QZ_Wireframe_ID): Stage<Screen> {
  const { canvas } = wireframe;
  const scene = new WireframeScene({
    arranged: (document) => wireframe.arranged(document),
    draw: (screen) => wireframe.drawScreen(screen),
    elementOf: (id) => canvas.elementOf(id),
    hideWords: (words) => canvas.hideWords(words),
  });
  const showDrawer = ({ currentTarget }: Event) => {
    // Naming stage before its declaration works because this runs on a click, when it has long
    // been assigned.
    if (wireframe.document) new WidgetDrawer(wireframe, stage, wireframe.arranged(wireframe.document)).open(currentTarget as HTMLElement);
  };
  // The sheet needs the stage and the stage's functions need the sheet, so it is filled in
  // afterwards; the optional calls do nothing until then.
  let sheet: DataSheet | undefined;
  const stage: Stage<Screen> = openStage<Screen>(wireframe as never, scene, {
    label: 'Wireframe tools',
    tools: () =>
      html`<button class="qz-tool" aria-label="Add a widget" aria-haspopup="dialog" @click=${showDrawer}>${icon('plus')}</button>`,
    properties: () => wireframe.document && widgetProperties(stage, wireframe.arranged(wireframe.document), (id) => sheet?.open(id)),
    propertiesTools: () => stage.selection.ids.length > 0 && stateOf(stage).sections.tool(),
    panel: () => sheet?.panel(),
    selectionTools: () => {
      const { things } = stage.selection;
      // An empty list would pass every, hence the test of the length. One widget without a picture
      // is enough to hide the button.
      const shows = things.length > 0 && things.every(({ kind = '' }) => picProp(kind));
      return [shows ? toolButton('Picture', 'photo', () => choosePicture(wireframe, stage)) : nothing, stackTools(stage)];
    },
    menuItems: () => stackItems(stage),
  });
  sheet = new DataSheet(stage);
  return stage;
}

/** Shows another picture, whole. */
async function choosePicture({ editor }: QZ_Wireframe_ID, stage: Stage<Screen>): Promise<void> {
  // Taken before the wait, so the picture goes to the widgets that were selected when the picker
  // opened.
  const { ids } = stage.selection;
  const image = await (await editor.use('imageController'))?.pick('Choose a picture', 'image');
  if (!image) return;
  // The crop is cleared in the same change, as it was cut for the former picture.
  const props = { src: lastingAddress(image.id), crop: undefined };
  stage.change<typeof changes, 'setprops'>('setprops', { ids, props });
  stage.focus();
}
