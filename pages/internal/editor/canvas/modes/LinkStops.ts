import './modes.css';
import { html, nothing, render } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import type { Box } from '#common/utils/geometry.ts';
import { announce } from '#common/widgets/announce.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { kindTitleOf, layerName, writtenText } from '../../components/base/layers.ts';
import { isSameSource, linksOn, membersOf, pageBox, shownBox } from '../../components/base/link-sources.ts';
import { playedBy } from '../../components/base/played.ts';
import { inRows } from '../../model/in-rows.ts';
import { type ActionSource, type EventId, isChange } from '../../model/interactions.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { Pressable, QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

/** In milliseconds. What the view has come to by the Tab key is drawn by then. */
const drawn = 100;

/** What follows the links of a page. */
interface Player {
  readonly isPlaying: boolean;
  follow(source: ActionSource, event: EventId): unknown;
}

interface Stop extends Box {
  readonly id: string;
  readonly role: 'button' | Pressable['role'];
  readonly name: string;
  /** Only a check box or a radio button is ticked or not. */
  readonly isTicked?: boolean;
  readonly press: () => unknown;
  /** Come to by the Tab key, and left. */
  readonly reach?: () => unknown;
  readonly leave?: () => unknown;
}

/**
 * What can be pressed on a page that is played, as the Tab key goes through it in reading order: the links, what can be ticked, and what
 * one goes into. What shows under a pointer shows for a link that has the focus. The stops lie over the page unseen, and a pointer goes
 * through them.
 */
export class LinkStops implements Follower {
  private readonly element = Object.assign(document.createElement('div'), { className: 'editor-link-stops' });

  constructor(
    private readonly editor: EditorController,
    private readonly player: Player,
  ) {
    editor.canvas.outlines.append(this.element);
    followers.add(this);
    editor.lifetime.addEventListener('abort', () => followers.delete(this));
    this.renderNow();
  }

  get followed(): readonly Redrawable[] {
    const { view, loadedPages } = this.editor;
    const played = this.player.isPlaying ? loadedPages.flatMap((page) => [page, ...page.childComponents.data]) : [];
    return [...(view ? [view] : []), ...played];
  }

  renderNow(): void {
    const { editor, element } = this;
    const isFocused = element.contains(document.activeElement);
    const stops = this.player.isPlaying && !editor.focusMode ? this.stops : [];
    const idOf = ({ id }: Stop) => id;
    render(
      repeat(stops, idOf, (stop) => this.button(stop)),
      element,
    );
    // The link has led to another page, or hidden itself: from there one goes on to what shows now.
    if (isFocused && !element.contains(document.activeElement)) focusCanvas(editor.canvas.holder);
  }

  private get stops(): Stop[] {
    const { links } = this;
    const linked = new Set(links.map(({ id }) => id));
    // What has a link of its own, too, is pressed as that.
    return inRows([...links, ...this.inner.filter(({ id }) => !linked.has(id)), ...this.entrances]);
  }

  private get links(): Stop[] {
    const { editor, player } = this;
    const links = linksOn(editor);
    // A row of a table is one link, however many cells it has.
    const each = links.filter((link, index) => links.findIndex((other) => isSameSource(link, other)) === index);
    return each.map(({ box, ...link }) => {
      const actions = playedBy(link, 'qz_event_mouseclick');
      const press = async () => {
        const { page } = editor;
        await player.follow(link, 'qz_event_mouseclick');
        if (editor.page !== page) announce(editor.page?.pageName ?? '');
      };
      return {
        ...box,
        id: `${isGroup(link.owner) ? link.owner.GROUPID : link.owner.cid} ${link.item}`,
        role: actions.length === 0 || actions.some(isChange) ? 'button' : 'link',
        name: nameOf(link, editor),
        press,
        reach: () => player.follow(link, 'qz_event_mousehover'),
        leave: () => player.follow(link, 'qz_event_mouseout'),
      };
    });
  }

  private get components(): QZ_Component[] {
    return this.editor.loadedPages.flatMap(({ childComponents }) => childComponents.data.filter(({ isShown }) => isShown));
  }

  private get inner(): Stop[] {
    return this.components.flatMap((component) =>
      (component.pressables?.() ?? []).map(({ role, isTicked, words, box, item }, index) => ({
        ...(box ? pageBox(this.editor, box) : shownBox(component)),
        id: `${component.cid} ${item}`,
        role,
        name: wordsOf(words) || layerName(component),
        press: () => clickIn(component, index),
        ...(isTicked !== undefined && { isTicked }),
      })),
    );
  }

  private get entrances(): Stop[] {
    return this.components.flatMap((component) => {
      const { x, y, width, height, cid, goInside } = component;
      if (!goInside) return [];
      const [title, kind] = [layerName(component), kindTitleOf(component)];
      const name = title === kind ? title : `${title}, ${kind}`;
      return { x, y, width, height, id: cid, role: 'button', name, press: () => this.enter(component) };
    });
  }

  /** What shows alone meanwhile leads back to its stop. */
  private async enter(component: QZ_Component): Promise<void> {
    await component.goInside?.();
    this.editor.focusEnd?.signal.addEventListener('abort', () => {
      this.renderNow();
      this.element.querySelector<HTMLElement>(`[data-id="${CSS.escape(component.cid)}"]`)?.focus();
    });
  }

  private button({ id, x, y, width, height, role, isTicked, name, press, reach, leave }: Stop): unknown {
    const place = (length: number) => `${length * this.editor.SCALE}px`;
    const click = (event: Event) => {
      event.stopPropagation();
      press();
    };
    const focus = () => {
      reach?.();
      // Far from the view a list has no items yet.
      setTimeout(() => this.renderNow(), drawn);
    };
    // These keys press it. All others are the canvas's.
    const keep = (event: KeyboardEvent) => (event.key === 'Enter' || event.key === ' ') && event.stopPropagation();
    return html`<button
      role=${role}
      data-id=${id}
      aria-label=${name}
      aria-checked=${isTicked ?? nothing}
      style=${styleMap({ left: place(x), top: place(y), width: place(width), height: place(height) })}
      @click=${click}
      @keydown=${keep}
      @focus=${focus}
      @blur=${leave}
    ></button>`;
  }
}

/** Does what a click in its middle would, where it lies by now. */
function clickIn(component: QZ_Component, index: number): void {
  const { left, top, width, height } = component.pressables?.()[index]?.box ?? component.element.getBoundingClientRect();
  const place = { clientX: left + width / 2, clientY: top + height / 2 };
  component.element.dispatchEvent(new MouseEvent('click', { ...place, bubbles: true }));
}

const wordsOf = (text?: string | null) => text?.replace(/[\s\u200b]+/g, ' ').trim();

/** What one reads there, and where it leads. */
function nameOf(link: ActionSource, editor: EditorController): string {
  const { owner, item } = link;
  const drawn = item === undefined || isGroup(owner) ? undefined : owner.element.querySelector(`[data-item="${CSS.escape(item)}"]`);
  // A bullet before the words is none of them.
  const words = drawn ? (drawn.querySelector('.kind-label') ?? drawn).textContent : membersOf(owner).map(writtenText).join(' ');
  const said = wordsOf(words) || layerName(owner);
  const [action] = playedBy(link, 'qz_event_mouseclick');
  const { type, pageid = '', compid = '', weburl } = action ?? {};
  const place = type === 'complink' ? editor.getComponentByLid(compid) : null;
  const target = place ? layerName(place) : type === 'pagelink' ? QZ_PagePool.getPage(pageid)?.pageName : weburl;
  return target && target !== said ? `${said}, to ${target}` : said;
}
