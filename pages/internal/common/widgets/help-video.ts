import { html, type TemplateResult } from 'lit';
import { QZ_Global } from '../QZ_Global.ts';

/** For a dialog that explains something. It shows where the service has the video. */
export function helpVideo(path: string): TemplateResult {
  const show = ({ target }: Event) => (target as Element).removeAttribute('hidden');
  return html`<video class="qz-help-video" src=${QZ_Global.mediaCdnURL() + path} hidden autoplay muted loop @loadeddata=${show}></video>`;
}
