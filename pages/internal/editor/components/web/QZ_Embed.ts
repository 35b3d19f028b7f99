/*
 * Shows a web address either as its provider's player in a frame or as a card with title,
 * description and picture. `player` derives the frame's source from the typed address, and an
 * empty result leads to the card. Drawing starts `processEdit` when the address is not the one
 * last asked for; the answer is stored as JSON in `ogDetailsJson`, from which the card, the bar
 * and the text content read it back. The prompt and the settings panel both change the address
 * through `setAddress`.
 */
import './web.css';
import { nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { QZ_EmbedUtils } from '#common/media/QZ_EmbedUtils.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import { askText } from '#common/widgets/questions.ts';
import { crewdeckId } from '#contract/artifact-library.ts';
import { type LinkPreview, linkPreviewPath } from '#contract/link-preview.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { sharedStyles } from '../base/box.ts';
import {
  checkBox,
  evenBorder,
  fill,
  font,
  html,
  inkOnPaper,
  inlineStyle,
  PropertiesPanel,
  QuickToolbar,
  QZ_Component,
  shadow,
  textField,
  toggleButton,
  toolButton,
  wholeBox,
  withProperties,
} from '../base/kind.ts';
import { linkedProject, openAddress } from '../base/open-address.ts';
import { QZ_ArtifactClock } from '../base/service-clock.ts';
import { getCurrentUserId, idInApplications } from '../workshop/base/people.ts';

/** What is known of the page at `url`. */
interface Details {
  /**
   * The address that these details were fetched for; `ogDetailsObj` compares it with the present
   * one.
   */
  readonly url?: string;
  readonly ogicon?: string;
  readonly ogtitle?: string;
  readonly pagedesc?: string;
  readonly ogimage?: string;
  readonly info?: boolean;
}

const embed = {
  /** The address as it was typed: it may lack the scheme. */
  embedURL: '',
  embedDomain: '',
  ogDetailsJson: '',
  /** A bar with the title and a link. */
  showToolbar: true,
  esize: { width: 480, height: 306 },
};

/** A web address: the player of its provider, or a card with the page's title, description and icon. */
export class QZ_Embed extends withProperties(QZ_Component, embed, fill(), evenBorder('#D5D8DE', 8), shadow(), font()) {
  /** What plays in it goes on while the user looks elsewhere. */
  override readonly isAlwaysDrawn: boolean = true;
  override readonly kindTitle: string = 'Embed';
  /**
   * `QZ_URLComp` sets this to false and so gets the card for every address.
   */
  protected readonly hasPlayer: boolean = true;
  /** The address whose preview was last asked for, and whether the answer is still out. */
  private asked = '';
  private isAsking = false;

  /**
   * Also true before anything was asked and after a request has failed: only an answer that is
   * still out makes it false.
   */
  get embedLoaded(): boolean {
    return !this.isAsking;
  }

  get ogDetailsObj(): Details {
    try {
      // `Object` turns a stored `null` into an empty object, so that reading `url` below cannot
      // throw.
      const details: Details = Object(JSON.parse(this.ogDetailsJson));
      // Details of an earlier address count as unknown, so a changed address never shows the old
      // title.
      return details.url === this.address ? details : {};
    } catch {
      return {};
    }
  }

  /** The address for which the preview is asked. */
  private get address(): string {
    const address = String(this.embedURL).trim();
    return address.includes('http') || !address ? address : `https://${address}`;
  }

  /** Empty where the card shows. The provider is read from the address: a stored `embedDomain` could claim any. */
  private get player(): string {
    const { address } = this;
    const type = QZ_EmbedUtils.getEmbedTypeFromURL(address);
    // A picture of the page is taken before a player has loaded.
    if (!this.hasPlayer || type === 'unsupported' || qz_main.RENDER) return '';
    if (type === 'googlemaps') return mapOf(address);
    const player = QZ_EmbedUtils.generateEmbedURL(type, address);
    // An address of type `quazel` plays only if its path on our server begins with `get/embed/` or
    // `get/iembed/`; any other falls back to the card.
    return type === 'quazel' && !/^get\/i?embed\//.test(player.replace(QZ_Global.serverURL(), '')) ? '' : player;
  }

  /** A player shows a page in its own colours. */
  override inkColor(): string | undefined {
    return this.player ? undefined : inkOnPaper(this);
  }

  override getSaidContent(): string {
    const { ogtitle, pagedesc } = this.ogDetailsObj;
    return [ogtitle, this.address, pagedesc].filter(Boolean).join('\n');
  }

  getYouTubeVideo(): { id: string; start: number } | null {
    return QZ_EmbedUtils.getYouTubeVideo(this.embedURL);
  }

  setAddress(address: string): void {
    this.embedURL = address.trim();
    // Kept in step with the address here, though drawing works the type out anew.
    this.embedDomain = QZ_EmbedUtils.getEmbedTypeFromURL(this.embedURL);
  }

  /** A player in which all see the same moment takes its place. */
  async convertToCrewdeck(): Promise<void> {
    const video = this.getYouTubeVideo();
    // Without a video `library` stays null, and the replacement below does nothing.
    const library = video && (await qz_main.editorController?.use('artifactLibrary'));
    const at = Date.now() + QZ_ArtifactClock.offset;
    const pb = { id: video?.id, playing: false, pos: video?.start, at, title: '', dur: 0 };
    await library?.replace(this, crewdeckId, { own: { uid: idInApplications(getCurrentUserId() ?? ''), at }, pb });
  }

  async askAddress(): Promise<void> {
    const address = await askText('Web address', { label: 'Address', value: this.embedURL, action: 'Embed' });
    // Undefined means no answer and leaves the address alone, while an empty text clears it. The
    // component may have left the page while the question was open.
    if (address !== undefined && this.onPage) QZ_ChangeManager.edit([this], () => this.setAddress(address));
  }

  /** A player takes the pointer until the next press beside it. */
  override openEditor(): unknown {
    if (!this.player) return this.askAddress();
    const { classList } = this.element;
    classList.add('is-playing');
    // Presses inside the frame do not reach this window, so the player keeps the pointer.
    // Capturing hears the press before a handler further down can stop it.
    return addEventListener('pointerdown', () => classList.remove('is-playing'), { once: true, capture: true });
  }

  /** Asks for the preview, unless it is known. Each window does so for itself, and it is no step to undo. */
  async processEdit(): Promise<void> {
    const url = this.address;
    if (!url || this.ogDetailsObj.url) return;
    // Set before the first await, so that a redraw meanwhile does not ask again. It stays set
    // after a failure too, which keeps `render` below from starting an endless round of requests.
    this.asked = url;
    this.isAsking = true;
    const reply = await previewOf(url).catch(() => undefined);
    // The address has changed since: if A was asked and then B, A's late answer ends here, and B's
    // own request clears `isAsking`.
    if (this.asked !== url) return;
    this.isAsking = false;
    if (reply && !reply.error) {
      const details: Details = { ogicon: reply.icon, ogtitle: reply.ogTitle, pagedesc: reply.metaDesc, url, info: true };
      this.e2xml.addPropSingle('ogDetailsJson', JSON.stringify(details), 'default');
    }
    // A failed request stores nothing, yet "Loading..." must still give way to the host.
    this.render();
    qz_main.editorController?.checkLoaded();
  }

  override draw() {
    const { address, player } = this;
    // Must come before the content is built: `processEdit` sets `isAsking` synchronously, so this
    // same drawing already says "Loading...".
    if (this.asked !== address) void this.processEdit();
    const hint = html`<div class="qzEmbedHint">${icon('world', 'large')}Double-click to add a web address</div>`;
    const frame = html`<iframe aria-label="Embedded page" src=${player} loading="lazy" allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
      sandbox="allow-scripts allow-same-origin allow-popups allow-presentation"></iframe>`;
    // The same player address keeps its frame through redraws, so playback goes on; another
    // address gets a new frame.
    const content = player ? [keyed(player, frame), this.showToolbar ? this.drawBar(true) : nothing] : this.drawCard();
    return html`<div class="qzEmbed" style=${inlineStyle(wholeBox, ...sharedStyles(this))}>${address ? content : hint}</div>`;
  }

  private drawCard(): unknown {
    const { pagedesc, ogimage = '' } = this.ogDetailsObj;
    const picture = shownAddress(ogimage);
    return html`${picture ? html`<img class="qzEmbedPicture" src=${picture} alt="" draggable="false" />` : nothing}
      <div class="qzEmbedCard">${this.drawTitle()}<p>${pagedesc}</p></div>
      ${this.showToolbar ? this.drawBar(false) : nothing}`;
  }

  private drawTitle(): unknown {
    const { ogicon = '', ogtitle } = this.ogDetailsObj;
    const title = ogtitle || (this.isAsking ? 'Loading...' : QZ_EmbedUtils.normalizeUrl(this.address).host || this.address);
    const hide = ({ target }: Event) => Object.assign(target as HTMLElement, { hidden: true });
    const own = html`<img src=${seenThroughService(ogicon)} alt="" draggable="false" @error=${hide} />`;
    // `hide` sets `hidden` on the element behind the template's back. Keying by the icon's address
    // gives a new icon a fresh element, which would otherwise stay hidden after an earlier
    // failure.
    return html`<div class="qzEmbedTitle">${/^https?:/.test(ogicon) ? keyed(ogicon, own) : icon('world')}<b id="${this.eid}_ogtitle">${title}</b></div>`;
  }

  private drawBar(hasTitle: boolean): unknown {
    const { url } = QZ_EmbedUtils.normalizeUrl(this.address);
    const keep = (event: Event) => event.stopPropagation();
    const isProject = linkedProject(url?.href ?? '') !== undefined;
    const open = (event: Event) => {
      // Other addresses are left to the browser, which follows the link in a new tab.
      if (!isProject) return;
      event.preventDefault();
      event.stopPropagation();
      openAddress(this.address);
    };
    const link = html`<a href=${url?.href ?? nothing} target="_blank" rel="noopener noreferrer" aria-label=${isProject ? 'Open project' : 'Open in browser'} tabindex="-1"
      @pointerdown=${keep} @click=${open}>${icon(isProject ? 'arrow-right' : 'external-link')}</a>`;
    return html`<div class="qzEmbedBar">${hasTitle ? this.drawTitle() : html`<span>${isProject ? 'Project' : url?.host}</span>`}${url ? link : nothing}</div>`;
  }
}

/** The service describes other pages; a project has a title. */
async function previewOf(url: string): Promise<LinkPreview | undefined> {
  const linked = linkedProject(url);
  if (linked) {
    const project = await (await import('#subjects/workspaces/with-item.ts')).findItem(linked.id);
    return project && { icon: '', ogTitle: project.title, metaDesc: '' };
  }
  const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ url }) };
  // A timeout after 30 seconds rejects, which `processEdit` treats like any other failure: no
  // preview.
  const response = await fetchFromService(linkPreviewPath, { ...request, signal: AbortSignal.timeout(30_000) });
  return response.ok ? response.json() : undefined;
}

/** The map service shows a place in a frame only by its name or its coordinates. */
function mapOf(address: string): string {
  const url = QZ_EmbedUtils.normalizeUrl(address).url as URL;
  if (url.pathname.startsWith('/maps/embed')) return url.href;
  const [, place = url.searchParams.get('q')] = /\/place\/([^/]+)/.exec(url.pathname) ?? /@(-?[\d.]+,-?[\d.]+)/.exec(url.pathname) ?? [];
  // A raw `&` or `#` would cut the parameter short, so `A&B` goes in as `A%26B`. Without a place
  // the result is empty and the card shows.
  return place ? `${url.origin}/maps?output=embed&q=${place.replace(/[&#]/g, encodeURIComponent)}` : '';
}

export class QZ_EmbedSettings extends PropertiesPanel<QZ_Embed> {
  override controls() {
    // Writing goes through `setAddress` rather than the bare property, so that `embedDomain`
    // changes in the same edit.
    const address = { value: this.value('embedURL'), write: (address: string) => this.edit((embed) => embed.setAddress(address)) };
    return [
      textField('Web address', address, { type: 'url', width: 'wide', placeholder: 'Paste a web address' }),
      checkBox('Show toolbar', this.property('showToolbar'), { width: 'wide' }),
    ];
  }
}

export class QZ_EmbedQuickSettings extends QuickToolbar<QZ_Embed> {
  override controls() {
    const [first] = this.components;
    // An address belongs to one component, so this button needs a single selection, whereas the
    // toolbar toggle stays for several.
    return [
      this.components.length === 1 && toolButton('Web address', 'world', () => first?.askAddress()),
      first?.getYouTubeVideo() &&
        this.components.length === 1 &&
        !qz_main.FILEMODE &&
        this.editor.hasFeature('artifactLibrary') &&
        toolButton('Watch together', 'users', () => first.convertToCrewdeck()),
      toggleButton('Show toolbar', { ...this.property('showToolbar'), value: first?.showToolbar }, 'layout-bottombar'),
    ];
  }
}
