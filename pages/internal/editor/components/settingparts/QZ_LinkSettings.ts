import type { TemplateResult } from 'lit';
import { panelSection } from '#common/widgets/controls.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import { isOpen } from '../base/sections.ts';

/** The settings of a link: what one component or group does in the prototype, in an editor that has interactions. */
export class QZ_LinkSettings extends SettingsPart<{ interactJson: string }> {
  override readonly title = 'Link';
  override readonly icon = 'link';
  override readonly needs = 'interactJson';
  override readonly isAction = true;

  private get owner(): Owner | undefined {
    const [item, other] = this.settingsHolder.items ?? [];
    return other ? undefined : item;
  }

  /** The controller of links, which loads with the first selection. */
  private get interact(): QZ_Main['interactController'] {
    if (!qz_main.interactController) void this.editor.use('interactController').then((loaded) => loaded && this.renderNow());
    return qz_main.interactController;
  }

  override get isNeeded() {
    const { owner, editor } = this;
    if (!owner || !editor.hasFeature('interactController')) return false;
    return isGroup(owner) || (!owner.CONNECTOR && this.has('interactJson'));
  }

  override controls() {
    const { owner } = this;
    return [owner && this.interact?.listInteractions(owner)];
  }

  /** The target of a click, for the top of the panel. */
  lead(): unknown {
    const { owner } = this;
    return owner && this.isNeeded ? this.interact?.pageLink(owner) : undefined;
  }

  /** A hotspot is nothing but its link, so there the section starts open. */
  override section(): TemplateResult {
    const name = this.components[0]?.SHOW_SELECTOR_ONPREVIEW ? 'HotspotSettings' : this.NAME;
    return panelSection(this.title, isOpen(this.editor, name), this.content, { id: this.eid });
  }
}
