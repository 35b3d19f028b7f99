import type { FromApplication, MessageOf, ToApplication, ToolAnswers } from '#contract/powerups/artifact/messages.ts';
import type { SharedState } from '#contract/powerups/artifact/state.ts';

/**
 * Runs at the top of every application, and gives it `shared`: what people share, who they are, one clock, tools and the board. It is sent as
 * text, so it uses nothing from outside itself. What the model is told of it stands in `service/ai/coding/artifact.md`.
 */
export function artifactRuntime(): void {
  type Heard = MessageOf<ToApplication>;
  type Event = 'state' | 'people' | 'visible' | 'board' | 'message' | 'embed' | 'video';
  const listeners = new Map<Event, Set<(value: never) => void>>();
  const waiting = new Map<string, { resolve(result: unknown): void; reject(error: Error): void }>();
  /** What was written before the window has answered. */
  let early: SharedState = {};
  let start: ({ cmd: 'start' } & ToApplication['start']) | undefined;
  let state: SharedState = {};
  let clock = 0;
  const fontStyle = document.createElement('style');
  /** Whether anybody can see it; told to those that draw in space. */
  let visible = true;

  /** The window of the editor, behind the page that lies around each application. */
  const editor = parent.parent;
  const say = <Name extends keyof FromApplication>(cmd: Name, fields: FromApplication[Name]): void =>
    editor.postMessage({ cmd, ...fields } satisfies MessageOf<Pick<FromApplication, Name>> | object, '*');
  const tell = (event: Event, value: unknown) => {
    for (const listener of listeners.get(event) ?? [])
      try {
        listener(value as never);
      } catch (error) {
        reportError(error);
      }
  };
  /** The time of the last double click on the board, of which the browser tells nobody in here. */
  let pressedAt = Number.NEGATIVE_INFINITY;
  const isPressed = () => navigator.userActivation.isActive || performance.now() - pressedAt < 1000;
  const ask = <Answer>(cmd: 'tool' | 'board', fields: object): Promise<Answer> =>
    new Promise((resolve, reject) => {
      const reqid = `${waiting.size}-${Math.random().toString(36).slice(2)}`;
      waiting.set(reqid, { resolve: resolve as (result: unknown) => void, reject });
      say(cmd, { ...fields, reqid, gesture: isPressed() } as never);
    });
  // Pictures of the project lie beside this page. The window knows them by their ids.
  const folder = new URL('.', location.href).href;
  const addressOf = (reference: string) =>
    reference.startsWith('qzlib:') ? `${folder}${encodeURIComponent(reference.slice(6))}${location.search}` : reference;
  const referenceOf = (address: string) =>
    address.startsWith(folder) ? `qzlib:${decodeURIComponent(address.slice(folder.length).replace(/\?.*/, ''))}` : address;
  const withPictures = <Value>(value: Value, change: (picture: string) => string): Value =>
    JSON.parse(JSON.stringify(value ?? null), (key, each) =>
      /^(?:image|url)$/.test(key) && typeof each === 'string' ? change(each) : each,
    );
  const all = (): SharedState => ({ ...start?.data, ...state, ...early });
  const write = (patch: SharedState, undoable: boolean) => {
    if (start?.readonly) return;
    if (start) {
      state = { ...state, ...patch };
      say('write', { patch, undoable, gesture: isPressed() });
    } else early = { ...early, ...patch };
    tell('state', all());
  };

  const hear: { [Name in Heard['cmd']]: (message: Extract<Heard, { cmd: Name }>) => void } = {
    start(message) {
      start = message;
      ({ state, clock } = message);
      // What was written before the start did not know the present state: it fills only what nobody has written yet, and is no undo step.
      const missing = Object.entries(early).filter(([key]) => !Object.hasOwn({ ...message.data, ...state }, key));
      const first = Object.fromEntries(missing);
      early = {};
      if (missing.length > 0 && !message.readonly) {
        state = { ...state, ...first };
        say('write', { patch: first, undoable: false, isFirst: true });
      } else start = { ...message, data: { ...first, ...message.data } };
      tell('state', all());
      tell('people', message.users);
      // Before, it lacks what people share, and the user who presses something in it.
      void whenRead.then(painted);
    },
    /** Sets the font of all elements to which the application gives none. The system's font needs no file. */
    font({ font, isUploaded }) {
      const [, family] = /"([^"]+)"/.exec(font) ?? [];
      const faces = family && !isUploaded ? `@import url("./fonts.css?family=${encodeURIComponent(family)}");` : '';
      fontStyle.textContent = `${faces} html { font: ${font} }`;
      document.head.prepend(fontStyle);
    },
    fontfile: ({ family, file }) => void document.fonts.add(new FontFace(family, file)),
    state(message) {
      state = message.state;
      if (start) start = { ...start, readonly: message.readonly };
      tell('state', all());
    },
    people({ users, me }) {
      if (start) start = { ...start, users, me };
      tell('people', users);
    },
    clock({ ice, ...message }) {
      clock = message.clock;
      if (start) start = { ...start, ice };
    },
    visible(message) {
      ({ visible } = message);
      tell('visible', visible);
    },
    press({ x, y }) {
      const pressed = document.elementFromPoint(x, y);
      const taker = pressed?.closest('label')?.control ?? pressed?.closest<HTMLElement>('a, button, input, select, textarea, [tabindex]');
      const field = taker ?? pressed?.closest<HTMLElement>('[contenteditable]');
      field?.focus({ preventScroll: true });
      const { value, selectionStart } = Object(field) as Partial<HTMLInputElement>;
      // A field of numbers has no caret that can be placed.
      if (value && typeof selectionStart === 'number') (field as HTMLInputElement).setSelectionRange(value.length, value.length);
      pressedAt = performance.now();
      pressed?.dispatchEvent(
        new MouseEvent('click', { bubbles: true, cancelable: true, composed: true, clientX: x, clientY: y, detail: 1 }),
      );
    },
    measure() {
      const { body, documentElement } = document;
      const heights = Array.from(body.children, (child) => {
        const margin = Number.parseFloat(getComputedStyle(child).marginBottom) || 0;
        return child.getBoundingClientRect().bottom + scrollY + margin;
      });
      const padding = Number.parseFloat(getComputedStyle(body).paddingBottom) || 0;
      say('height', { height: Math.ceil(Math.max(0, ...heights) + padding) || documentElement.scrollHeight });
    },
    captureshot: () => void capture().then((picture) => say('picture', { picture })),
    answer({ reqid, error, result }) {
      const asked = waiting.get(reqid);
      waiting.delete(reqid);
      if (error) asked?.reject(new Error(error));
      else asked?.resolve(result);
    },
    boardevent: ({ event }) => tell('board', withPictures(event, addressOf)),
    signal: ({ from, data }) => tell('message', { from, data }),
    embed: (message) => tell('embed', message),
    video: (message) => tell('video', message),
  };
  addEventListener('message', ({ source, data }: MessageEvent<Heard>) => {
    if (source === editor && Object.hasOwn(hear, data?.cmd)) hear[data.cmd](data as never);
  });

  /** The page as it looks now, with what stands in its fields and canvases. */
  async function capture(): Promise<string> {
    try {
      const copy = document.documentElement.cloneNode(true) as HTMLElement;
      const canvases = document.querySelectorAll('canvas');
      for (const [index, canvas] of copy.querySelectorAll('canvas').entries()) {
        const picture = Object.assign(document.createElement('img'), { src: canvases[index]?.toDataURL() ?? '' });
        picture.style.cssText = canvas.style.cssText;
        picture.className = canvas.className;
        canvas.replaceWith(picture);
      }
      for (const script of copy.querySelectorAll('script')) script.remove();
      const markup = new XMLSerializer().serializeToString(copy);
      const [width, height] = [innerWidth, innerHeight];
      const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${markup}</foreignObject></svg>`;
      const picture = Object.assign(new Image(), { src: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawing)}` });
      await picture.decode();
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const paper = canvas.getContext('2d');
      if (!paper) return '';
      paper.fillStyle = '#ffffff';
      paper.fillRect(0, 0, width, height);
      paper.drawImage(picture, 0, 0);
      return canvas.toDataURL('image/jpeg', 0.85);
    } catch {
      return '';
    }
  }

  // What the application does not use of the keys is the board's: undo, save, zoom and Escape.
  addEventListener('keydown', (event) => {
    const { key, code, ctrlKey, metaKey, shiftKey, altKey } = event;
    const isWriting = (event.target as Element | null)?.closest?.('input, textarea, select, [contenteditable]') != null;
    const isForBoard = key === 'Escape' || ((ctrlKey || metaKey) && /^[zys0+=-]$/i.test(key) && !(isWriting && /^[zy]$/i.test(key)));
    if (event.defaultPrevented || event.isComposing || !isForBoard) return;
    event.preventDefault();
    say('key', { key, code, ctrlKey, metaKey, shiftKey, altKey });
  });

  const painted = () => {
    const end = () => say('painted', {});
    requestAnimationFrame(() => requestAnimationFrame(end));
    // Out of sight, and for a picture, the browser paints no frame by itself.
    setTimeout(end, 500);
  };
  const whenRead = new Promise<void>((resolve) => {
    if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', () => resolve());
    else resolve();
  });

  const board = new Proxy(
    {},
    {
      get:
        (_, op) =>
        (args: object = {}) =>
          ask('board', { op: String(op), args: withPictures(args, referenceOf) }).then((result) => withPictures(result, addressOf)),
    },
  );
  const quazel = {
    /** What people share, by keys. It is never changed in place. */
    get state() {
      return all();
    },
    /** Writes some keys for everybody: one undo step. */
    set: (patch: SharedState) => write(patch, true),
    /** Writes what changes all the time, such as a place during a drag: no step. */
    live: (patch: SharedState) => write(patch, false),
    /** Hears of the state now and after each change, whoever made it. */
    onState(listener: (state: never) => void) {
      const end = quazel.on('state', listener);
      if (start) listener(all() as never);
      return end;
    },
    on(event: Event, listener: (value: never) => void) {
      const known = listeners.get(event) ?? new Set();
      listeners.set(event, known.add(listener));
      return () => void known.delete(listener);
    },
    get visible() {
      return visible;
    },
    get people() {
      return start?.users ?? [];
    },
    get me() {
      return start?.me;
    },
    get readonly() {
      return start?.readonly ?? true;
    },
    /** The time that all windows share. */
    now: () => Date.now() + clock,
    get iceServers() {
      return start?.ice ?? [];
    },
    ai: (prompt: string, opts = {}) => ask<ToolAnswers['ai']>('tool', { tool: 'ai', prompt, opts }),
    image: (prompt: string) => ask<ToolAnswers['image']>('tool', { tool: 'image', prompt }),
    pick: (accept = 'any') => ask<ToolAnswers['pickAsset']>('tool', { tool: 'pickAsset', opts: { accept } }),
    save: (name: string, content: string | { base64: string }) =>
      ask<ToolAnswers['saveFile']>('tool', {
        tool: 'saveFile',
        file: { name, ...(typeof content === 'string' ? { text: content } : content) },
      }),
    open: (url: string) => ask<ToolAnswers['openLink']>('tool', { tool: 'openLink', url }),
    /** `quazel.board.create({ type: 'sticky_note', text: 'Hello' })`, and so on by the names of the operations. */
    board,
    video: (request: FromApplication['video']) => say('video', request),
    embed: (request: FromApplication['embed']) => say('embed', request),
    /** Sends data to the same application elsewhere; nobody stores it. */
    tell: (data: unknown, to = '*') => say('signal', { to, data }),
  };
  // Models spell the first one right. An application that has a `shared` of its own finds the other.
  Object.assign(globalThis, { shared: quazel, quazel });
  say('ready', {});
}
