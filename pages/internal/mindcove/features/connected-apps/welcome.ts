import { html } from 'lit';
import type { App } from '#contract/automations/catalogue.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';

/** The welcome in the conversation after an app was applied. */
export const welcomeCard = ({ id, name, guidance }: App, pick: (tip: string) => void): unknown =>
  html`<article class="assistant-answer app-welcome">
    <p>${appPicture(id)}<span><b>${name}</b> applied.${guidance ? ' Try one of these:' : ''}</span></p>
    <ul>${guidance?.tips.map((tip) => html`<li><button @click=${() => pick(tip)}>${tip}</button></li>`)}</ul>
  </article>`;
