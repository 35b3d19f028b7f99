import './connected-apps.css';
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_Global } from '#common/QZ_Global.ts';

/** The logo of an app, or what stands for it. */
export const appPicture = (id: string): unknown =>
  id === 'mail' || id === 'zapier'
    ? icon(id === 'mail' ? 'mail' : 'plug')
    : html`<img class="qz-icon app-logo" src=${logoOf(id)} alt="" />`;

export const logoOf = (id: string): string => `${QZ_Global.getAppDomain()}/images/integration/connectors/${id}.svg`;
