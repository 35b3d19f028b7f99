import type { MainMessages } from './main-messages.ts';

export interface WindowBounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface WindowOptions extends Partial<WindowBounds> {
  state?: WindowState;
  /** Nobody sees the window, but it paints: for pictures, PDF files and measuring. */
  hidden?: boolean;
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export interface WindowDescription {
  id: string;
  /** The file name of the page, with its query. */
  page: string;
  title: string;
}

/** The applications that are to be out of sight: this one, all others, or none. */
export type Hidden = 'own' | 'others' | 'none';

/** What pages can do with windows. Without a window id a call is about the window that asks. */
export interface WindowOperations {
  /** Opens one of our pages, as `editor.html?id=4`, and answers the id of its window. */
  openWindow(page: string, options?: WindowOptions): Promise<string>;
  /** Those that the user sees. */
  listWindows(): Promise<WindowDescription[]>;
  /** Restores a minimised one. */
  focusWindow(windowId?: string): Promise<void>;
  /** Brings the dashboard to the front, or opens one. */
  showMainWindow(): Promise<void>;
  /** Ends the application, unless the user keeps a window with unsaved work. */
  closeAllWindows(): Promise<void>;
  /** Asks the page's close guard first, and waits for the user; false when the window stays. */
  closeWindow(windowId?: string): Promise<boolean>;
  /** The answer of a close guard that does not let its window go. */
  keepWindow(): Promise<void>;
  /** Closes without a question. */
  destroyWindow(windowId?: string): Promise<void>;
  getWindowBounds(windowId?: string): Promise<WindowBounds & { state: WindowState }>;
  setWindowBounds(bounds: Partial<WindowBounds> & { state?: WindowState }, windowId?: string): Promise<void>;
  sendToWindow<Name extends keyof MainMessages>(windowId: string, name: Name, value: MainMessages[Name]): Promise<void>;
  /** Only on macOS. */
  hideApplications(hidden: Hidden): Promise<void>;
  /** A PNG picture of what the window shows, or of one part of its page. It is not whole where a frame there has not painted in time. */
  takePicture(windowId?: string, part?: WindowBounds): Promise<{ bytes: Uint8Array<ArrayBuffer>; isWhole: boolean }>;
  printToPdf(options?: PdfOptions, windowId?: string): Promise<Uint8Array<ArrayBuffer>>;
  /** Opens an http, https or mailto address in the user's own browser; false when it is none of these. */
  openInSystemBrowser(address: string): Promise<boolean>;
}

/** Sizes in inches. */
export interface PdfOptions {
  landscape?: boolean;
  paperWidth?: number;
  paperHeight?: number;
  marginTop?: number;
  marginRight?: number;
  marginBottom?: number;
  marginLeft?: number;
  pageRanges?: string;
  /** At least 0.1. */
  scale?: number;
  /** Says to readers what is a heading, a table and so on; it makes the file ten times as large. */
  generateTaggedPDF?: boolean;
}
