import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import './personas.css';
import { html, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { skillIconAddress } from '../skills/icon-picture.ts';

interface Face {
  readonly characterName: string;
  readonly profileImageUrl: string;
  readonly titleIcon: string;
}

/** The picture of a persona, over its initial for as long as there is none. */
export function personaAvatar({ characterName, profileImageUrl, titleIcon }: Face, size = 36): TemplateResult {
  const picture = profileImageUrl || titleIcon;
  const look = styleMap({ width: `${size}px`, height: `${size}px`, fontSize: `${Math.round(size * 0.45)}px` });
  return html`<span class="persona-avatar" style=${look}
    >${([...characterName.trim()][0] ?? 'A').toUpperCase()}${pictureIfAny(picture && skillIconAddress(picture), { isEager: true })}</span
  >`;
}
