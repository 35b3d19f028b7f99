import type { SplitPicture } from '../ai/layers.ts';

/** A picture that was drawn into the library of the project. */
export interface DrawnPicture {
  readonly imageID: string;
  readonly url?: string;
  readonly name: string;
  readonly width?: number;
  readonly height?: number;
  /** The slot that it is for. */
  readonly id?: string;
}

/** What a call has asked for, by the event that answers it. */
export interface ServiceReplies {
  'qz-artifacttool-reply': { readonly result: unknown };
  'qz-artifactimage-reply': { readonly item: DrawnPicture };
  'qz-imagelayers-reply': SplitPicture;
  /** `dropped` pictures are missing, and so many others were left out for want of credits. */
  'qz-bridgemedia-reply': {
    readonly items?: readonly DrawnPicture[];
    readonly dropped?: number;
    readonly creditsSkipped?: number;
  };
  'qz-connectorproxy-reply': { readonly data: unknown };
  'qz-summarizecontent-reply': { readonly summary: string };
  'qz-webextract-reply': { readonly data: unknown };
}

export type ReplyEvent = keyof ServiceReplies;

/** Names the call by its `reqid`. One that has failed says why. */
export type ServiceReply<Event extends ReplyEvent = ReplyEvent> = Partial<ServiceReplies[Event]> & {
  readonly reqid: string;
  readonly ok: boolean;
  readonly error?: string;
  /** What the call has cost, where the service does not tell the balance itself. */
  readonly usedCredits?: number;
};

/** The replies, as the room's socket takes them. */
export type ReplyEvents = { [Event in ReplyEvent]: (reply: ServiceReply<Event>) => void };

/** How far the content of a component is, which a model writes. */
export interface GenerationProgress {
  readonly sessionID: string;
  /** The `eid` of the component. */
  readonly compid: string;
  readonly letters: number;
  /** What is being done, and how much of all is done, from 0 to 1. */
  readonly caption?: string;
  readonly share?: number;
}
