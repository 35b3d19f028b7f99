/** A component of the board as an application sees it. */
export interface BoardItem {
  readonly cid: string;
  /** The kind, such as "text", "sticky_note" or "image"; null for one that has no name here. */
  readonly type: string | null;
  readonly componentType: string;
  readonly label: string;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly edit: boolean;
  readonly own: boolean;
  readonly text: string;
  readonly textTruncated?: true;
  /** "qzlib:" with the id of a picture. */
  readonly image?: string;
}

export interface ItemComment {
  /** The `cid` of the pin that it stands on. */
  readonly pin: string;
  readonly text: string;
  readonly by: string;
  /** In milliseconds since the epoch. */
  readonly at: number | null;
}

export type LinkedItem = Pick<BoardItem, 'cid' | 'type' | 'componentType' | 'edit' | 'own'>;

export type BoardEvent =
  | { readonly type: 'change'; readonly cid: string; readonly item: BoardItem }
  | { readonly type: 'removed'; readonly cid: string }
  | { readonly type: 'selection'; readonly items: readonly Pick<BoardItem, 'cid' | 'type' | 'label'>[] };

/** The kinds of action that a user allows an application once. */
export type Grant = 'selection' | 'upload' | 'create' | 'change' | 'comments' | 'chat' | 'video';

interface Size {
  readonly width?: number;
  readonly height?: number;
}

interface ItemChange extends Size {
  readonly cid: string;
  readonly x?: number;
  readonly y?: number;
  readonly text?: string;
  readonly image?: string;
}

/** All that an application can ask of the board, by name, with its arguments. They come from outside: each operation checks its own. */
export interface BoardArguments {
  can: object;
  pick: { readonly kinds?: readonly string[]; readonly multiple?: boolean; readonly edit?: boolean };
  selection: { readonly kinds?: readonly string[] };
  watchSelection: { readonly on?: boolean };
  play: { readonly cid: string; readonly test?: boolean };
  create: Size & { readonly type: string; readonly text?: string; readonly image?: string; readonly dx?: number; readonly dy?: number };
  update: { readonly items: readonly ItemChange[] } | ItemChange;
  remove: { readonly cid: string };
  comment: { readonly cid: string; readonly text: string };
  /** What people have said on an item. */
  comments: { readonly cid: string };
  chat: { readonly text: string };
  render: { readonly cid: string };
  upload: { readonly base64: string; readonly name?: string };
  video: {
    readonly cid: string;
    /** Drawn around the screen: "phone", "tablet", "laptop", "monitor" or "browser", in one of six colours. */
    readonly device?: {
      readonly device?: string;
      readonly finish?: number;
      /** The device lies on its side. */
      readonly land?: boolean;
      /** Twice as wide. */
      readonly unfold?: boolean;
      /** False: shut to half its height. */
      readonly flipOpen?: boolean;
      /** False: a laptop is shut, and a monitor shows its screen. */
      readonly lid?: boolean;
    };
    readonly taps?: readonly { readonly x: number; readonly y: number; readonly w: number }[];
    readonly start?: string;
    readonly pointer?: string;
    readonly ratio?: string;
    readonly bg?: string;
    readonly zoom?: boolean;
    readonly quality?: number;
    readonly title?: string;
  };
}

interface Items {
  readonly items: readonly BoardItem[];
}

interface Stored {
  /** "qzlib:" with the id of the picture. */
  readonly url: string;
  readonly width: number;
  readonly height: number;
}

export interface BoardAnswers {
  can: { readonly readonly: boolean; readonly grants: readonly string[]; readonly links: readonly LinkedItem[] };
  pick: Items;
  selection: Items;
  watchSelection: { readonly on: boolean };
  play: { readonly url: string; readonly width: number; readonly height: number; readonly device: string };
  create: BoardItem;
  update: Items;
  remove: { readonly ok: true };
  comment: { readonly cid: string };
  comments: { readonly comments: readonly ItemComment[] };
  chat: { readonly ok: true };
  render: Stored;
  upload: Stored;
  video: { readonly ok?: true; readonly cid?: string; readonly url?: string };
}

export type BoardOperation = keyof BoardArguments;

/** What a call needs before it is carried out. */
export interface BoardRight {
  /** Only who may change the board here; anybody else is answered "readonly". */
  readonly writes?: true;
  /** Only right after the user has pressed something in the application, or else "needs-user-action". */
  readonly needsGesture?: true;
  /** Asked for when the arguments are in order; "not-allowed" without it. */
  readonly grant?: Grant;
  /** What it counts against in each minute, up to "rate-limited". */
  readonly budget?: 'writes' | 'chats';
}

export const boardRights: { readonly [Op in BoardOperation]: BoardRight } = {
  can: {},
  pick: { writes: true, needsGesture: true },
  selection: { writes: true, needsGesture: true, grant: 'selection' },
  /** The grant is needed to begin; ending it takes none. */
  watchSelection: { grant: 'selection' },
  play: {},
  create: { writes: true, grant: 'create', budget: 'writes' },
  /** Nobody is asked about what the user has let the application change in this window, or what it has made there. */
  update: { writes: true, grant: 'change', budget: 'writes' },
  remove: { writes: true, grant: 'change', budget: 'writes' },
  comment: { writes: true, grant: 'comments', budget: 'writes' },
  comments: {},
  chat: { writes: true, needsGesture: true, grant: 'chat', budget: 'chats' },
  /** Writes, too, but checks that itself, as it first answers when an item is not linked. */
  render: {},
  upload: { writes: true, grant: 'upload', budget: 'writes' },
  video: { writes: true, needsGesture: true, grant: 'video' },
};
