/*
 * Builds what an empty wireframe frame shows: cards for a few devices, a menu with the rest, and
 * buttons for templates and, where offered, AI. Cards and menu share one handler, so both switch
 * the device and then bring the frame into view.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { templatesButton } from '../../components/base/library-frame.ts';
import { deviceIcon, deviceItems, dimensions } from './devices.ts';
import { deviceOr } from './drawing/devices.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/** The devices that an empty frame offers. */
const PICKER_DEVICES = ['phone', 'tablet', 'desktop', 'none'];

/** Stands in a frame that has no screen yet. */
export function screenChooser(wireframe: QZ_Wireframe_ID): unknown {
  // A reader who cannot edit gets a plain note, and none of the handlers below are set up.
  if (wireframe.isReadonly) return html`<p class="powerup-problem">This wireframe is empty.</p>`;
  const choose = (key: string) => {
    wireframe.switchDevice(key);
    // The screen is larger than what stood here.
    wireframe.editor.showBox(wireframe);
  };
  const card = (key: string) => html`<button class="powerup-start" @click=${() => choose(key)}>
    ${icon(deviceIcon(key))}<span>${deviceOr(key).label}</span><small>${dimensions(key)}</small>
  </button>`;
  // With no present device, no item is checked and each device is offered upright.
  const more = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, deviceItems(undefined, choose));
  return html`<div class="wireframe-chooser">
    <div class="wireframe-devices" role="group" aria-label="Devices">
      ${PICKER_DEVICES.map(card)}
      <button class="powerup-start" aria-haspopup="menu" @click=${more}>${icon('dots')}<span>More</span><small>All devices</small></button>
    </div>
    <div class="qz-line">
      ${templatesButton(wireframe)}
      ${offersAI() ? html`<button class="qz-btn" @click=${() => wireframe.openAIMenu()}>${icon('sparkles')}Start with AI</button>` : nothing}
    </div>
  </div>`;
}
