import { html, nothing } from 'lit';
import { QZ_PowerupManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { addressPart } from '../../canvas/view/address.ts';
import type { Feature } from '../Feature.ts';
import type { PowerupController } from './PowerupController.ts';

/** A power-up that takes the whole window: in a project that is nothing else, and for the visitors of a public link to it. */
export const aloneOperations = {
  async openAlone(): Promise<void> {
    const { editor } = this;
    this.isAlone = true;
    const id = (qz_main.PUBLIC && addressPart('powerup')) || editor.projectObj?.powerupId || '';
    this.powerupPublicData = addressPart('powerupdata') ?? null;
    // Nothing that is about a page concerns a window that shows none.
    editor.limitFeatures(({ panel: _panel, mode: _mode, keys: _keys, parts, ...feature }) => {
      const isOwn = feature.controller?.name === 'powerupController';
      return { ...feature, parts: isOwn ? parts : { ...parts, overCanvas: undefined, barMiddle: undefined } } as Feature;
    });
    editor.openNavBarContent('');
    await this.getInstalledPowerups();
    if (!this.getInstalledPowerupObj(id) && editor.EDITOR) await this.installMissing(id);
    if (!this.getInstalledPowerupObj(id)) {
      this.problem ||= 'Could not fetch powerup';
      display_ActionIndicator('Error: Could not fetch powerup');
    }
    this.selectedPinnedPowerupID = id;
    this.openSelected();
    editor.redraw();
  },

  /** The project was made for it. */
  async installMissing(id: string): Promise<void> {
    try {
      await QZ_PowerupManager.installPowerup(QZ_UserSession.getUser(), id, this.editor.projectObj?.id ?? '');
      await this.getInstalledPowerups();
    } catch (error) {
      this.problem = problemText(error);
    }
  },

  /** The power-up in a window that it has for itself. It hides while it shows a page. */
  alone(): unknown {
    if (!this.isAlone) return nothing;
    const frame = this.frames.get('sidebar');
    const isAway = this.editor.SELECTMODE_TYPE.startsWith('powerup-');
    const waiting = this.problem ? emptyState('This power-up cannot be shown', { icon: 'plug', text: this.problem }) : busyLine('Loading');
    return html`<section class="powerup-alone" ?hidden=${isAway} aria-label=${frame?.powerup.name ?? 'Power-up'}>${frame?.element ?? waiting}</section>`;
  },
} satisfies ThisType<PowerupController>;
