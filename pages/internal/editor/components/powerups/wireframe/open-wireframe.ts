import { html } from 'lit';
import { icon } from '../../../../common/icons.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import type { Screen } from './document/screen.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';
import { WidgetDrawer } from './WidgetDrawer.ts';
import { WireframeScene } from './WireframeScene.ts';

/** Lets the user work inside a wireframe. */
export function openWireframe(wireframe: QZ_Wireframe_ID): Stage<Screen> {
  const { canvas } = wireframe;
  const scene = new WireframeScene({
    arranged: (document) => wireframe.arranged(document),
    draw: (screen) => wireframe.drawScreen(screen),
    elementOf: (id) => canvas.elementOf(id),
  });
  const showDrawer = ({ currentTarget }: Event) => {
    if (wireframe.document) new WidgetDrawer(wireframe, stage, wireframe.arranged(wireframe.document)).open(currentTarget as HTMLElement);
  };
  const stage = openStage<Screen>(wireframe as never, scene, {
    label: 'Wireframe tools',
    tools: () =>
      html`<button class="qz-tool" aria-label="Add a widget" aria-haspopup="dialog" @click=${showDrawer}>${icon('plus')}</button>`,
  });
  return stage;
}
