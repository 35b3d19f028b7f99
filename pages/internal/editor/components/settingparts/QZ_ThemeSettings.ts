/*
 * Puts a button into the panel that lists the themes for the first selected component. The section
 * shows only for a single kind with themes, and only where the editor has the `themeController`
 * feature.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** Leads to the stored designs of the selected kind. */
export class QZ_ThemeSettings extends SettingsPart<Pick<QZ_Component, 'esize'>> {
  override readonly title = 'Theme';
  override readonly icon = 'palette';
  override readonly needs = 'esize';
  protected override readonly kit = 'wire';

  override get isNeeded() {
    const [kind, other] = this.kinds;
    return kind?.hasThemes === true && !other && this.editor.hasFeature('themeController');
  }

  override controls() {
    // The button is taken from the event before the await, since `currentTarget` is null once the
    // event has been dispatched.
    const open = async ({ currentTarget }: Event) =>
      (await this.editor.use('themeController'))?.listThemeTemplates(this.components[0]?.NAME ?? '', currentTarget as HTMLElement);
    return [
      html`<button class="qz-field is-wide" aria-haspopup="dialog" @click=${open}>
        <span class="qz-grow qz-clip">Choose a theme</span>${icon('chevron-right')}
      </button>`,
    ];
  }
}
