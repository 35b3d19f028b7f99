import { html, render } from 'lit';
import { icon } from '../../../common/icons.ts';
import { toggleButton } from '../../../common/widgets/controls.ts';
import { QZ_TransformSettings } from '../settingparts/QZ_TransformSettings.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { Settings } from './Settings.ts';
import type { SettingsPart } from './SettingsPart.ts';

/** The full panel of a kind: place and size, the kind's own controls, then its parts. */
export class PropertiesPanel<C extends QZ_Component = QZ_Component> extends Settings<C> {
  /** Its children lie in the side of the window as if they were put there. */
  readonly element = Object.assign(document.createElement('div'), { id: this.eid, className: 'editor-settings' });
  components: readonly C[] = [];
  protected readonly parts: readonly SettingsPart[] = [];
  private readonly transformSettings = new QZ_TransformSettings(this);

  /** What stands above: the name of the kind in plain words. */
  get title(): string {
    const words = this.NAME.replace(/\d*Settings$/, '').replace(/(?<=[a-z])[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
    return words || 'Component';
  }

  renderNow(): void {
    const { editor } = this;
    const areOpen = editor.toggleSettingSectionState;
    const toggleLabel = areOpen ? 'Close all sections' : 'Open all sections';
    const own = this.controls();
    render(
      html`<header class="qz-side-head">
          <h2 class="qz-heading qz-grow">${this.title}</h2>
          ${toggleButton('Mark as annotation', this.property('ANNOTATION'), 'note')}
          ${toggleButton('Lock', this.property('transformLock'), this.value('transformLock') ? 'lock' : 'lock-open')}
          <button class="qz-tool" aria-label=${toggleLabel} title=${toggleLabel} @click=${() => editor.toggleSettingSections()}>
            ${icon('fold')}
          </button>
        </header>
        <div class="qz-scroll">
          <div class="qz-section-body">${this.transformSettings.controls()}</div>
          ${own.length > 0 ? html`<div class="qz-section-body">${own}</div>` : ''}
          ${this.parts.map((part) => (part.isNeeded ? part.section() : ''))}
        </div>`,
      this.element,
    );
  }
}
