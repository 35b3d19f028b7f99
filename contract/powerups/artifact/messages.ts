import type { BoardArguments, BoardEvent, BoardOperation } from './board-calls.ts';
import type { SharedState } from './state.ts';

// All that passes between an application in its frame and the window around it. The application's end is `service/managers/artifacts/runtime.ts`,
// ours `pages/internal/editor/powerups/artifact/`.

export interface ArtifactUser {
  /** This person, by a name that all windows of a project share, and not the user name. */
  readonly id: string;
  readonly name: string;
  readonly avatar: string;
  readonly online: boolean;
}

export interface People {
  readonly users: readonly ArtifactUser[];
  readonly me: ArtifactUser;
}

/** What an application may have the window do besides the board: each with its arguments. */
export interface ToolArguments {
  ai: { readonly prompt: string; readonly opts?: { readonly json?: boolean; readonly fast?: boolean } };
  image: { readonly prompt: string };
  pickAsset: { readonly opts?: { readonly accept?: string } };
  saveFile: { readonly file: { readonly name: string; readonly text?: string; readonly base64?: string } };
  openLink: { readonly url: string };
}

export type ArtifactTool = keyof ToolArguments;

export interface PickedFiles {
  readonly items: readonly { readonly url: string; readonly name?: string }[];
}

/** What each of these tools answers. A failure answers with an error code. */
export interface ToolAnswers {
  ai: unknown;
  image: PickedFiles;
  pickAsset: PickedFiles;
  saveFile: { readonly saved: string };
  openLink: { readonly opened: true };
}

interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

/** A player of the video service over the application. */
export interface VideoRequest {
  readonly op: 'show' | 'close' | 'hide' | 'play' | 'pause' | 'seek' | 'rate' | 'mute' | 'unmute';
  readonly videoId?: string;
  readonly rect?: Rectangle;
  readonly start?: number;
  readonly t?: number;
  readonly rate?: number;
}

/** A linked item of the board that can be played, over the application. */
export interface EmbedRequest {
  readonly op: 'show' | 'close' | 'hide' | 'send';
  readonly cid?: string;
  readonly rect?: Rectangle;
  readonly clip?: Rectangle;
  readonly interactive?: boolean;
  readonly size?: { readonly w: number; readonly h: number };
  readonly fill?: boolean;
  readonly gray?: boolean;
  readonly radius?: 'round' | readonly number[];
  readonly data?: object;
}

/** What an application says to its window, by `cmd`. `gesture` tells that the user has just pressed something in it. */
export interface FromApplication {
  ready: object;
  painted: object;
  /** `undoable` is false for what changes all the time, such as a place during a drag. */
  write: {
    readonly patch: SharedState;
    readonly undoable?: boolean;
    readonly gesture?: boolean;
    /** Values with which an application begins. They are stored without a press, too. */
    readonly isFirst?: boolean;
  };
  tool: { [Name in ArtifactTool]: { readonly tool: Name; readonly reqid: string } & ToolArguments[Name] }[ArtifactTool];
  board: { [Op in BoardOperation]: { readonly op: Op; readonly args?: BoardArguments[Op] } }[BoardOperation] & {
    readonly reqid: string;
    readonly gesture?: boolean;
  };
  video: VideoRequest;
  embed: EmbedRequest;
  height: { readonly height: number };
  picture: { readonly picture: string };
  /** A message to the same application in the windows of one user, or with "*" of all. */
  signal: { readonly to: string; readonly data: unknown };
  /** A key that the application has no use for: the board may have one. */
  key: Pick<KeyboardEventInit, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;
}

/** What a window says to its application, by `cmd`. */
export interface ToApplication {
  /** Answers "ready". */
  start: People & {
    readonly state: SharedState;
    /** The values of keys that nobody has written yet. */
    readonly data: SharedState;
    readonly readonly: boolean;
    /** What added to the clock of this machine gives the time that all windows share, in milliseconds. */
    readonly clock: number;
    readonly ice: readonly object[];
  };
  /** The font of the tile, sent before "start" and when it changes. */
  font: { readonly font: string; readonly isUploaded: boolean };
  /** One that the service does not have for all. */
  fontfile: { readonly family: string; readonly file: ArrayBuffer };
  state: { readonly state: SharedState; readonly readonly: boolean };
  people: People;
  /** The place in the application of the double click that has brought the user in. */
  press: { readonly x: number; readonly y: number };
  clock: Pick<ToApplication['start'], 'clock' | 'ice'>;
  visible: { readonly visible: boolean };
  measure: object;
  captureshot: object;
  answer: { readonly reqid: string; readonly error: string | null; readonly result?: unknown };
  boardevent: { readonly event: BoardEvent };
  signal: { readonly from: string; readonly data: unknown };
  embed:
    | {
        readonly ev: 'shown';
        readonly cid: string;
        readonly width: number;
        readonly height: number;
        readonly scale: number;
        readonly device: string;
      }
    | { readonly ev: 'message'; readonly cid: string; readonly data: object };
  video: { readonly ev: 'ready' | 'time' | 'state'; readonly t?: number; readonly state?: number; readonly duration?: number };
}

/** One message of a table, with its name. */
export type MessageOf<Table> = { [Name in keyof Table]: { readonly cmd: Name } & Table[Name] }[keyof Table];
