import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { type HostMessage, powerupSandbox } from '#contract/powerups/host.ts';

/** The places in which the page of a power-up can open, by the names that pages have for them. */
export type FramePlace = 'sidebar' | 'modal' | 'resizemodal';

const elementIds = { modal: 'qzPowerupInterfaceIframe', resizemodal: 'qzPowerupResizeModalIframe' };

/** A page of a power-up, on an origin that only its installation has. */
export class PowerupFrame {
  readonly element = document.createElement('iframe');
  readonly origin;

  constructor(
    readonly powerup: QZ_Powerup,
    readonly place: FramePlace,
    page = '',
  ) {
    const folder = new URL(powerup.pageURL);
    const address = new URL(page, folder);
    const isOwn = address.origin === folder.origin && address.pathname.startsWith(folder.pathname);
    this.origin = folder.origin;
    this.element.className = 'qzPowerupIframe';
    this.element.title = powerup.name;
    if (place !== 'sidebar') this.element.id = elementIds[place];
    // The header of the page is not enough: a service worker of its own answers without one.
    this.element.setAttribute('sandbox', powerupSandbox);
    this.element.allow = 'clipboard-write';
    this.element.src = (isOwn ? address : folder).href;
  }

  /** Only its own page reads it: the frame may have gone elsewhere. */
  post(message: HostMessage | object): void {
    this.element.contentWindow?.postMessage(message, this.origin);
  }
}
