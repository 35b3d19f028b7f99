/** What this extension uses of the browser. */
declare const chrome: {
  readonly action: {
    setBadgeText(badge: { text: string }): Promise<void>;
    setBadgeBackgroundColor(badge: { color: string }): Promise<void>;
  };
  readonly offscreen: {
    /**
     * An extension can have one such document at a time, so a second call rejects while the first
     * is open.
     */
    createDocument(document: { url: string; reasons: readonly string[]; justification: string }): Promise<void>;
    closeDocument(): Promise<void>;
    hasDocument(): Promise<boolean>;
  };
  readonly permissions: { request(permissions: { origins: readonly string[] }): Promise<boolean> };
  readonly runtime: {
    /**
     * Called for its side effect alone: a call to the browser keeps the background from counting
     * as idle.
     */
    getPlatformInfo(): Promise<object>;
    getManifest(): { readonly version: string };
    sendMessage(message: unknown): Promise<unknown>;
    readonly onMessage: {
      /** A listener that answers true will call `respond` later. */
      addListener(listener: (message: unknown, sender: unknown, respond: (answer: unknown) => void) => boolean | undefined): void;
    };
  };
  readonly scripting: {
    /**
     * Answers one result for each frame it ran in, which is the top frame when the target names
     * only a tab. A promise that the function returns is awaited in the page first, hence Awaited.
     */
    executeScript<Result>(script: {
      target: { tabId: number };
      files?: readonly string[];
      func?: (...args: never[]) => Result;
      args?: readonly unknown[];
    }): Promise<{ readonly result: Awaited<Result> }[]>;
  };
  readonly storage: {
    readonly local: {
      /**
       * Answers an object that holds the value under its name, and an empty one when nothing is
       * stored.
       */
      get(name: string): Promise<Record<string, unknown>>;
      set(values: Record<string, unknown>): Promise<void>;
      remove(name: string): Promise<void>;
    };
  };
  readonly tabCapture: { getMediaStreamId(options: { targetTabId: number }): Promise<string> };
  readonly tabs: {
    query(wanted: { active: boolean; lastFocusedWindow: boolean }): Promise<ChromeTab[]>;
    get(id: number): Promise<ChromeTab>;
    readonly onUpdated: { addListener(listener: (tabId: number, change: { readonly status?: string }) => void): void };
    captureVisibleTab(windowId: number, options: { format: 'png' }): Promise<string>;
  };
};

interface ChromeTab {
  /**
   * Missing for some tabs, so it has to be checked before a tab is asked for by it.
   */
  readonly id?: number;
  readonly windowId: number;
  readonly title?: string;
  readonly url?: string;
  readonly width?: number;
  readonly height?: number;
}
