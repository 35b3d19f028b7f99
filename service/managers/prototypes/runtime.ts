/*
 * Runs inside the frame of a prototype and talks with the window around it by JSON messages.
 * Clicks on data-nav, navigate messages and the QZProto object lead to navigate, which picks a
 * screen and hands it to _showScreen; settle then enforces that choice, and does so again whenever
 * the observer reports a change. In select mode the same click listener picks elements instead,
 * and the chip sends the picked one to the parent. shown, visited and isSelecting are state that
 * these parts share.
 */
import type { FromPrototype, PickedElement, ToPrototype } from '#contract/powerups/prototype.ts';

/**
 * Runs at the top of every page of a prototype: it shows one screen at a time, whatever the page itself does, and lets whoever edits it
 * point at an element. It is sent as text, so it uses nothing from outside itself.
 */
export function prototypeRuntime(first: string): void {
  const isTest = new URLSearchParams(location.search).get('qztest') === '1';
  const visited: string[] = [];
  const waiting = new Map<string, { resolve(result: unknown): void; reject(error: Error): void }>();
  let shown: HTMLElement | undefined;
  const say = <Name extends keyof FromPrototype>(cmd: Name, fields: FromPrototype[Name]) =>
    parent.postMessage(JSON.stringify({ ...fields, id: 'qz_prototype', type: 'proto', cmd }), '*');

  const styleOf = (text: string) => document.head.append(Object.assign(document.createElement('style'), { textContent: text }));
  /** The place of each screen in a page that keeps showing hidden ones: these are then taken out of the document. */
  let places: Map<HTMLElement, Comment> | undefined;
  // Once places exists, the hidden screens are out of the document and a query would miss them;
  // the keys of the map keep the order of the page.
  const screens = () => (places ? [...places.keys()] : [...document.querySelectorAll<HTMLElement>('[data-screen]')]);
  const idOf = (screen: Element | null | undefined) => screen?.getAttribute('data-screen') ?? '';

  let settled = 0;
  /** Lets one screen show, whatever the page does to its screens later. */
  function settle(): void {
    // Counts the calls within one frame. If a script of the page answers each correction with one
    // of its own, the two could go on without a frame between them, as observers run as
    // microtasks; the 21st call therefore switches to places, for good.
    if (settled++ === 0)
      requestAnimationFrame(() => {
        settled = 0;
      });
    if (settled > 20 && !places) places = new Map(screens().map((screen) => [screen, document.createComment('')]));
    if (places) {
      // The comment of the shown screen is in the document only while that screen is out of it, so
      // this does nothing for one that already stands there.
      if (shown) places.get(shown)?.replaceWith(shown);
      for (const [screen, place] of places) if (screen !== shown && screen.isConnected) screen.replaceWith(place);
      return;
    }
    // Writes just what differs. A write to class, hidden or style wakes the observer and so settle
    // again, and writing without need would keep that going.
    for (const screen of screens()) {
      const isShown = screen === shown;
      if (screen.classList.contains('qzp-active') !== isShown) screen.classList.toggle('qzp-active', isShown);
      if (isShown && screen.hidden) screen.hidden = false;
      const isForced = isShown && screen.style.display === 'block' && screen.style.getPropertyPriority('display') === 'important';
      if (screen.style.display && !isForced) screen.style.removeProperty('display');
    }
    // Needed when a style of the page hides the screen in spite of its class. The loop above
    // spares this forced value, or both lines would keep undoing each other.
    if (shown && getComputedStyle(shown).display === 'none') shown.style.setProperty('display', 'block', 'important');
  }

  function _showScreen(id: string, push: boolean): void {
    const all = screens();
    // An unknown id opens the first screen; a page without screens shows nothing and sends
    // nothing.
    const target = all.find((screen) => idOf(screen) === id) ?? all[0];
    if (!target) return;
    shown?.style.removeProperty('display');
    shown = target;
    settle();
    if (push) visited.push(idOf(target));
    scrollTo(0, 0);
    say('screens', { index: all.indexOf(target), count: all.length, screen: idOf(target) });
  }

  function navigate(to: string): void {
    const all = screens();
    // Wraps around at both ends: with three screens, next on the last gives (2 + 1) % 3 = 0, and
    // prev on the first gives -1, which at() reads as the last.
    const step = { prev: -1, next: 1 }[to];
    if (to === 'back') {
      // The last entry is the screen that shows now. It goes, and the one before opens without
      // being pushed again; with none left, the first screen opens.
      visited.pop();
      _showScreen(visited.at(-1) ?? '', false);
    } else if (step) _showScreen(idOf(all.at((all.indexOf(shown as HTMLElement) + step) % all.length)), true);
    else _showScreen(to, true);
  }

  // Pressing
  let isSelecting = false;
  const clickable = '[data-nav], a, button, input, select, textarea, [role="button"], label';
  let flashing = 0;
  function flash(): void {
    const spots = shown?.querySelectorAll('[data-nav], a, button') ?? [];
    for (const spot of spots) spot.classList.add('qz-hotspot-flash');
    clearTimeout(flashing);
    flashing = window.setTimeout(() => {
      for (const spot of document.querySelectorAll('.qz-hotspot-flash')) spot.classList.remove('qz-hotspot-flash');
    }, 600);
  }
  function press(event: Event): void {
    if (isSelecting) {
      _selClick(event);
      return;
    }
    const target = event.target as Element | null;
    const spot = target?.closest?.('[data-nav]');
    const link = target?.closest?.('a[href]');
    // The frame stays with its page.
    if (link && !link.getAttribute('href')?.startsWith('#')) event.preventDefault();
    if (spot) {
      event.preventDefault();
      navigate(spot.getAttribute('data-nav') ?? '');
    } else if (!isTest && !target?.closest?.(clickable)) flash();
  }

  // Pointing at what shall change
  const chip = document.createElement('button');
  let picked: Element | undefined;
  let hovered: Element | undefined;
  const mark = (element: Element | undefined, name: string, isOn: boolean) => {
    element?.classList.toggle(name, isOn);
    if (element?.getAttribute('class') === '') element.removeAttribute('class');
  };
  function _selChipEl(): HTMLElement {
    // The chip hangs on the root element, outside the body, and is put back if the page has
    // removed it.
    if (chip.isConnected) return chip;
    chip.setAttribute('data-qz-sel-ui', '');
    chip.textContent = '✦ Edit with AI';
    chip.style.cssText =
      'all: initial; position: fixed; z-index: 2147483647; display: none; padding: 8px 14px; border-radius: 18px; background: #1f2925; color: #fff; font: 600 13px system-ui, sans-serif; cursor: pointer; box-shadow: 0 4px 16px #0005';
    document.documentElement.append(chip);
    return chip;
  }
  function _selPath(from: Element): string {
    const parts: string[] = [];
    // Climbs at most five elements and stops early at one with an id, giving for instance main#top
    // > ul.list > li.
    for (let element: Element | null = from; element && parts.length < 5; element = element.parentElement) {
      const tag = element.tagName.toLowerCase();
      if (element.id) {
        parts.unshift(`${tag}#${element.id}`);
        break;
      }
      const names = (element.getAttribute('class') ?? '').split(/\s+/).filter(Boolean).slice(0, 2);
      parts.unshift([tag, ...names].join('.'));
    }
    return parts.join(' > ');
  }
  function _selEmit(): void {
    if (!picked) return;
    const words = (picked.textContent ?? '').replace(/\s+/g, ' ').trim().slice(0, 60);
    const selector = _selPath(picked);
    const request: PickedElement = {
      screen: idOf(picked.closest('[data-screen]')),
      label: words || picked.getAttribute('alt') || picked.tagName.toLowerCase(),
      selector,
      html: picked.outerHTML.slice(0, 2000),
      qzid: picked.getAttribute('data-qzid') ?? '',
    };
    say('editrequest', request);
  }
  function hover(event: Event): void {
    const target = event.target as Element;
    if (target === hovered) return;
    mark(hovered, 'qz-sel-hover', false);
    hovered = target === chip || target === document.documentElement ? undefined : target;
    mark(hovered, 'qz-sel-hover', true);
  }
  function _selClick(event: Event): void {
    event.preventDefault();
    event.stopImmediatePropagation();
    // An element without a number, such as one a script added, gives way to its nearest numbered
    // ancestor, since a change finds its element by that number.
    const target = (event.target as Element).closest('[data-qz-sel-ui], [data-qzid]') ?? (event.target as Element);
    if (target === chip) {
      _selEmit();
      return;
    }
    mark(hovered, 'qz-sel-hover', false);
    mark(picked, 'qz-sel-picked', false);
    picked = target;
    mark(picked, 'qz-sel-picked', true);
    const box = target.getBoundingClientRect();
    const { clientX = 0, clientY = 0 } = event as MouseEvent;
    // A click from the keyboard has no position, so the chip goes to the corner of the element.
    // Both values are clamped to the window: at a width of 400, x = 390 gives 260.
    const [x, y] = clientX || clientY ? [clientX, clientY] : [box.left, box.top];
    const { style } = _selChipEl();
    style.display = 'block';
    style.left = `${Math.max(8, Math.min(x + 8, innerWidth - 140))}px`;
    style.top = `${Math.max(8, Math.min(y + 12, innerHeight - 44))}px`;
  }
  let hasStyles = false;
  const swallow = (event: Event) => {
    if (!isSelecting) return;
    event.stopImmediatePropagation();
    if (event.target !== chip) event.preventDefault();
  };
  // Here they come before those of the page.
  addEventListener('click', press, true);
  addEventListener('pointermove', (event) => isSelecting && hover(event), true);
  // click is missing here because press handles it. The chip keeps its default action, though its
  // events go no further either.
  for (const name of ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'dblclick', 'submit']) addEventListener(name, swallow, true);
  function _selEnable(on: boolean): void {
    if (on === isSelecting) return;
    isSelecting = on;
    if (on && !hasStyles) {
      hasStyles = true;
      styleOf(`.qz-sel-on, .qz-sel-on * { cursor: crosshair !important; }
.qz-sel-hover { outline: 2px dashed #2f7de1 !important; outline-offset: 1px; }
.qz-sel-picked { outline: 2px solid #2f7de1 !important; outline-offset: 1px; box-shadow: 0 0 0 6px #2f7de133 !important; }`);
    }
    document.body.classList.toggle('qz-sel-on', on);
    if (on) return;
    for (const [element, name] of [
      [hovered, 'qz-sel-hover'],
      [picked, 'qz-sel-picked'],
    ] as const)
      mark(element, name, false);
    picked = undefined;
    hovered = undefined;
    chip.style.display = 'none';
  }

  const hear: { [Name in keyof ToPrototype]: (message: ToPrototype[Name]) => void } = {
    selectMode: ({ value }) => _selEnable(value),
    navigate: ({ to }) => navigate(to),
    answer({ reqid, error, result }) {
      // ask put the promise here under its reqid; an answer that nobody waits for is ignored.
      const asked = waiting.get(reqid);
      waiting.delete(reqid);
      if (error) asked?.reject(new Error(error));
      else asked?.resolve(result);
    },
  };
  addEventListener('message', ({ source, data }: MessageEvent) => {
    if (source !== parent || typeof data !== 'string') return;
    try {
      const message = JSON.parse(data);
      // hasOwn keeps inherited names such as toString from being called as commands.
      if (message?.id === 'qz_prototype' && Object.hasOwn(hear, message.cmd)) hear[message.cmd as keyof ToPrototype](message as never);
    } catch {
      // The message is for somebody else.
    }
  });

  // What belongs to the board
  addEventListener('keydown', (event) => {
    const { key, code, ctrlKey, metaKey, shiftKey, altKey } = event;
    const target = event.target as Element | null;
    // start gives these elements the link role, which brings no key handling with it; click()
    // sends them through press.
    if ((key === 'Enter' || key === ' ') && target?.matches?.('[data-nav][role="link"]')) {
      event.preventDefault();
      (target as HTMLElement).click();
      return;
    }
    const isWriting = target?.closest?.('input, textarea, select, [contenteditable]') != null;
    // While someone writes, undo and redo stay with the field: Ctrl+Z in an input is kept there,
    // whereas Ctrl+S and Escape go to the board.
    const isForBoard = key === 'Escape' || ((ctrlKey || metaKey) && /^[zys0+=-]$/i.test(key) && !(isWriting && /^[zy]$/i.test(key)));
    if (event.defaultPrevented || event.isComposing || !isForBoard) return;
    event.preventDefault();
    say('key', { key, code, ctrlKey, metaKey, shiftKey, altKey });
  });
  // Browsers may treat wheel listeners on the window as passive by default, and preventDefault
  // would then not stop their own zoom.
  addEventListener(
    'wheel',
    (event) => {
      const { deltaY, ctrlKey, metaKey, clientX: x, clientY: y } = event;
      if (!ctrlKey && !metaKey) return;
      event.preventDefault();
      say('zoom', { deltaY, ctrlKey, metaKey, x, y });
    },
    { passive: false },
  );

  function start(): void {
    styleOf(`.qz-hotspot-flash { outline: 2px solid #2f7de1 !important; box-shadow: 0 0 0 6px #2f7de133 !important; }
.qz-proto-integration { position: relative; }
[data-nav] { cursor: pointer; }`);
    for (const spot of document.querySelectorAll('[data-nav]:not(a[href], button, input, select, textarea)')) {
      spot.setAttribute('tabindex', '0');
      spot.setAttribute('role', 'link');
    }
    addEventListener('submit', (event) => event.preventDefault());
    _showScreen(first, true);
    new MutationObserver(settle).observe(document.body, { subtree: true, attributeFilter: ['style', 'class', 'hidden'] });
    say('ready', {});
  }
  // The script sits in the head, where the body and its screens do not exist yet.
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', start);
  else start();

  const ask = (prompt: string) =>
    new Promise((resolve, reject) => {
      // The promise stays pending until the parent sends an answer with the same reqid; there is
      // no time limit.
      const reqid = Math.random().toString(36).slice(2);
      waiting.set(reqid, { resolve, reject });
      say('ai', { prompt: String(prompt), reqid });
    });
  Object.assign(globalThis, { QZProto: { ai: ask, show: navigate, back: () => navigate('back') } });
}
