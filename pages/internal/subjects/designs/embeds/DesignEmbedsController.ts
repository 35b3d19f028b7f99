/*
 * Shows one embed in a sandboxed frame, with a bar for its status, its address and sharing.
 * OpenItem drives it: it calls fetch, hands the answer to take, and then draws from
 * selectedDesignEmbed. A change of status goes through save, which fetches the record again
 * whatever the outcome.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_DesignEmbedManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_DesignEmbed } from '#common/records/QZ_DesignEmbed.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { openOutside } from '#common/utils/open-outside.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import type { DesignEmbedRecord } from '#contract/records/DesignFileRecord.ts';
import { announceChange } from '../announce.ts';
import { OpenItem } from '../OpenItem.ts';
import { iconOfService } from './services.ts';

/** Shows an embed over the whole window, until the user closes it. */
export function openEmbedPreview(project: QZ_Project): Promise<void> {
  const embed = new DesignEmbedsController(project);
  // The bar and the body read selectedDesignEmbed at each drawing, because take replaces the whole
  // object.
  return embed.open({ bar: () => embed.bar(), body: () => embed.renderDesignEmbed() });
}

class DesignEmbedsController extends OpenItem<DesignEmbedRecord> {
  selectedDesignEmbed = new QZ_DesignEmbed();

  bar(): unknown {
    const { status, origurl, embedType, icon: chosen } = this.selectedDesignEmbed;
    // An icon that was chosen by hand goes before that of the recognised service.
    return html`${icon(iconOfService(chosen || embedType || ''))}<span class="qz-grow"></span>
      ${origurl ? toolButton('Open in the browser', 'external-link', () => openOutside(origurl)) : nothing}
      ${this.statusMenu(status, (title) => this.changeStatusHandler(title))}${this.shareButton()}`;
  }

  /** The origin that the frame keeps is one that the service gives to this embed alone. */
  renderDesignEmbed(): unknown {
    // Without an address the src attribute is left out altogether, so the frame does not load the
    // page itself.
    return html`<div class="qz-well design-embed">
      <iframe aria-label=${this.project.title} src=${this.selectedDesignEmbed.embedURL ?? nothing} allow="fullscreen *; encrypted-media *"
        sandbox="allow-scripts allow-same-origin allow-popups allow-presentation allow-forms"></iframe>
    </div>`;
  }

  async changeStatusHandler(status: string): Promise<void> {
    const { id, spaceId } = this.project;
    // Set before the answer, so that the redraw in save shows it at once. If the service refuses,
    // the reload at the end of save brings back the old status.
    this.selectedDesignEmbed.status = status;
    const call = QZ_DesignEmbedManager.updateStatus(QZ_UserSession.getUser(), spaceId, { id, status });
    await this.save(call, () => announceChange('atelion_updatedesignembed', id));
  }

  protected fetch(): Promise<DesignEmbedRecord> {
    return QZ_DesignEmbedManager.getDesignEmbed(QZ_UserSession.getUser(), this.project.id);
  }

  protected take(record: DesignEmbedRecord): void {
    this.selectedDesignEmbed = new QZ_DesignEmbed().cast(record);
  }
}
