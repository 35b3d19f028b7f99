/*
 * Draws what a frame without a screen shows: a sentence when it is read-only, otherwise one button
 * for each offered device. A click passes the device's key to startLayout, which stores an empty
 * screen for it.
 */
import { html } from 'lit';
import { type IconName, icon } from '../../../../common/icons.ts';
import { deviceOr } from './drawing/devices.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/** Those that an empty frame offers, with their icons. */
const offered: Readonly<Record<string, IconName>> = {
  phone: 'device-mobile',
  tablet: 'device-tablet',
  desktop: 'device-desktop',
  none: 'square',
};

/** Stands in a frame that has no screen yet. */
export function chooser(wireframe: QZ_Wireframe_ID): unknown {
  if (wireframe.isReadonly) return html`<p class="powerup-problem">This wireframe is empty.</p>`;
  const card = (key: string, sign: IconName) => {
    // Label and size are looked up by key, so the list above holds just keys and icons. A fluid
    // device has no numbers to show.
    const { label, fluid, w, h } = deviceOr(key);
    return html`<button @click=${() => wireframe.startLayout(key)}>
      ${icon(sign)}<span>${label}</span><small>${fluid ? 'Any size' : `${w} × ${h}`}</small>
    </button>`;
  };
  return html`<div class="wireframe-chooser">
    <div class="wireframe-devices" role="group" aria-label="Devices">${Object.entries(offered).map(([key, sign]) => card(key, sign))}</div>
  </div>`;
}
