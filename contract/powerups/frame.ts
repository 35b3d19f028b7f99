import type { Role } from '../records/ProjectRecord.ts';

/** What the two sides of one power-up call each other. */
export interface FrameNames {
  /** The frame's element has the id `<eid>_<suffix>`. */
  readonly suffix: string;
  /** Every message to the page carries it. */
  readonly id: `qz_${string}`;
  readonly initCommand: string;
  /** The field of "focusMode" that says on or off, where it is not `enabled`. */
  readonly focusFlag?: 'focusMode';
}

/** What one power-up adds to the messages that all have: each command with its fields. */
export interface Protocol {
  /** Further fields of the first message. */
  readonly init: object;
  /** From the component to its page. */
  readonly down: object;
  readonly up: object;
}

export type NoFields = Record<never, never>;

/** What a side does with each command. */
export type Handlers<Commands> = { readonly [Name in keyof Commands]: (fields: Commands[Name]) => unknown };

export interface FontFields {
  readonly fontFamily: string;
  /** The family, a colon, and its variants. */
  readonly fontUrl: string;
  readonly fontSize: number;
}

export interface Member {
  readonly name: string;
  readonly email: string;
  readonly profileImage: string;
}

/** Where files lie; each takes a path directly. */
export interface Folders {
  /** The project's own pictures. */
  readonly imageFolder: string;
  /** What "lattico/store/…" lies in. */
  readonly assetFolder: string;
}

/**
 * A document on its way. The component numbers those that it sends, and a save names the one that the page loaded last:
 * so the component knows what the user has changed, whatever has arrived meanwhile.
 */
export interface DocumentFields {
  readonly data: string;
  readonly revision: number;
}

export interface InitFields extends FontFields, Folders, DocumentFields {
  readonly compid: string;
  readonly compcid: string;
  readonly readonly: boolean;
  readonly public: boolean;
  readonly permission: Role;
  readonly INTEGRATION: boolean;
  readonly INTEGRATION_TYPE: string;
  readonly projectid: string;
  readonly company: string;
  readonly s3bucket: string;
  readonly collaborators: readonly Member[];
  readonly fullname: string;
  readonly newdoc: false;
  readonly autoSize: boolean;
  /** The frame is there for a picture: it shows nothing to work with. */
  readonly renderMode: boolean;
  readonly FILEMODE: boolean;
  readonly fileProjDir: string;
}

export interface CommonDown {
  loaddata: DocumentFields;
  loadaidata: DocumentFields;
  focusineditor: { editormode: boolean };
  clearedit: NoFields;
  focusMode: { enabled?: boolean; focusMode?: boolean; noCallback: true };
  fontchange: FontFields;
  fontsizechange: { fontSize: number };
  autosize: { autoSize: boolean };
  rolechange: { readonly: boolean; permission: Role };
  iconselected: { type: 'image' | 'icon'; imgurl: string; pack?: string };
  answer: { question: number; isConfirmed: boolean };
}

export interface CommonUp {
  savedata: DocumentFields;
  /** With `render` the user has caused it, and co-editors hear of it. */
  sizechange: { width?: number; height?: number; render: boolean };
  /** The document shows, with its font and its pictures. */
  drawn: NoFields;
  undo: NoFields;
  redo: NoFields;
  saveproject: NoFields;
  /** Escape, when the page has nothing left to close. */
  leave: NoFields;
  pickimage: NoFields;
  pickicon: NoFields;
  confirm: { question: number; text: string; action: string; danger: boolean };
}

/** The only message that is no JSON text. Its point is one of the frame. */
export interface ZoomMessage {
  readonly type: 'zoom';
  readonly direction: 'in' | 'out' | 'full' | 'fit';
  readonly source?: 'keyboard' | 'touch';
  readonly deltaY?: number;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
  readonly clientX?: number;
  readonly clientY?: number;
  readonly x: number;
  readonly y: number;
}

export interface Envelope {
  readonly cmd: string;
  readonly id?: string;
  readonly type?: string;
  readonly compid?: string;
}

/** Nothing for what is no JSON text with a command. */
export function readMessage(data: unknown): Envelope | undefined {
  try {
    const message = typeof data === 'string' ? JSON.parse(data) : undefined;
    return typeof message?.cmd === 'string' ? message : undefined;
  } catch {
    return undefined;
  }
}

/** Hands a message to its handler, if there is one. */
export function dispatch(handlers: object, message: Envelope): void {
  if (Object.hasOwn(handlers, message.cmd)) Reflect.get(handlers, message.cmd)(message);
}

export { decodeDocument, encodeDocument } from './document.ts';
