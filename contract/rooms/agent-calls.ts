/** Answers what a window asks of the service for the user's own agent, by the `reqid` of the question. */
export interface ServiceReply {
  readonly reqid: string;
  readonly ok: boolean;
  readonly error?: string;
  readonly data?: unknown;
  readonly items?: readonly Readonly<Record<string, unknown>>[];
  /** So many pictures are missing. */
  readonly dropped?: number;
}

export interface ServiceReplies {
  'qz-webextract-reply'(handshakeName: string, reply: ServiceReply): void;
  'qz-bridgemedia-reply'(handshakeName: string, reply: ServiceReply): void;
}
