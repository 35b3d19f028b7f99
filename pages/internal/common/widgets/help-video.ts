import { html, type TemplateResult } from 'lit';
import { QZ_Global } from '../QZ_Global.ts';

/** A video that explains something in a dialog. It stays hidden where the service has none. */
export function helpVideo(path: string): TemplateResult {
  const show = ({ target }: Event) => (target as Element).removeAttribute('hidden');
  return html`<video class="qz-help-video" src=${QZ_Global.mediaCdnURL() + path} hidden autoplay muted loop @loadeddata=${show}></video>`;
}
