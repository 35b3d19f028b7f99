import { html } from 'lit';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import { PropertiesPanel } from '../../base/PropertiesPanel.ts';

interface Tools {
  items: readonly Owner[];
  controls(): unknown[];
}

/** A full panel with the kind's own buttons of that toolbar, for those who work without one. */
export function panelWith(Toolbar: new (editor: EditorController) => Tools): new (editor: EditorController) => PropertiesPanel {
  return class WidgetPanel extends PropertiesPanel {
    private readonly tools = new Toolbar(this.editor);

    override controls() {
      const { items, components } = this;
      const buttons = Object.assign(this.tools, { items, components }).controls();
      return [html`<div class="widget-tools is-wide">${buttons.map((button) => button || '')}</div>`];
    }
  };
}
