import type { PictureSlot } from '#contract/ai/agent-frames.ts';
import type { SplitPicture } from '#contract/ai/layers.ts';
import type { DrawnPicture, ReplyEvent, ServiceReplies, ServiceReply } from '#contract/rooms/replies.ts';
import type { RoomController } from '../room/RoomController.ts';

/**
 * The calls of the service, by their replies: how their ids begin, how long they may take in milliseconds, what is said then, and what is
 * said when they fail without a reason.
 */
const calls: { readonly [Event in ReplyEvent]: readonly [mark: string, patience: number, late: string, failed: string] } = {
  'qz-artifacttool-reply': ['at', 60_000, 'timeout', 'ai-error'],
  'qz-artifactimage-reply': ['ai', 170_000, 'timeout', 'image-error'],
  'qz-imagelayers-reply': ['il', 300_000, 'timeout', 'image-error'],
  'qz-bridgemedia-reply': ['bm', 15 * 60_000, 'Image generation timed out.', 'Image generation failed'],
  'qz-connectorproxy-reply': ['cp', 120_000, 'The connected source did not answer in time.', 'Connector call failed'],
  'qz-summarizecontent-reply': ['sc', 45_000, 'timeout', 'The content could not be summarized.'],
  'qz-webextract-reply': ['wx', 60_000, 'The site did not answer in time.', 'The site could not be read.'],
};

/** The calls that the service answers with one reply of their own. They reject with what that says. */
export const serviceCallOperations = {
  /** Has the AI answer what an application on the board asks. */
  async artifactToolCall(prompt: string, opts: object): Promise<unknown> {
    return (await this.callTool('genartifacttool', 'qz-artifacttool-reply', { prompt, opts, ...chosen('modeltype') })).result;
  },

  /** Has a picture drawn for such an application. */
  async artifactImageCall(req: { readonly prompt: string }): Promise<DrawnPicture> {
    const { item } = await this.callTool('genartifactimage', 'qz-artifactimage-reply', { ...req, ...chosen('imagemodeltype') });
    if (!item) throw new Error('image-error');
    return item;
  },

  /** Has a picture of the project taken apart. */
  async imageLayersCall({ fileid, layers }: { readonly fileid: string; readonly layers: number }): Promise<SplitPicture> {
    const reply = await this.callTool('genimagelayers', 'qz-imagelayers-reply', { fileid, layers, ...chosen('imagemodeltype') });
    if (!reply.layers) throw new Error('image-error');
    return reply as SplitPicture;
  },

  /** Has at most ten pictures made, which come into the library of the project. */
  async bridgeMediaFill(slots: readonly PictureSlot[]): Promise<Required<ServiceReplies['qz-bridgemedia-reply']>> {
    const asked = { slots, ...chosen('imagemodeltype') };
    const { items = [], dropped = 0, creditsSkipped = 0 } = await this.callTool('genbridgemedia', 'qz-bridgemedia-reply', asked);
    return { items, dropped, creditsSkipped };
  },

  /** Has the service read the user's connected apps, by their ids. */
  async connectorProxyCall(op: string, sources: readonly string[], params: object): Promise<unknown> {
    const send = (reqid: string) => this.halvoroCall({ ...params, op, sources, reqid }, 'connectorproxy');
    return (await this.callService('qz-connectorproxy-reply', send)).data;
  },

  /** What a long text says in short. Empty where that cannot be had: whoever asks cuts the text instead. @public */
  async summarizeContentCall(content: string): Promise<string> {
    const send = (reqid: string) => this.halvoroCall({ content, reqid }, 'summarizecontent');
    const { summary = '' } = await this.callService('qz-summarizecontent-reply', send).catch(() => ({}) as { summary?: string });
    return summary;
  },

  async webExtractCall(op: string, url: string): Promise<unknown> {
    const send = (reqid: string) => this.halvoroCall({ op, url, reqid }, 'webextract');
    return (await this.callService('qz-webextract-reply', send)).data;
  },

  callTool<Event extends ReplyEvent>(aitype: string, event: Event, data: object): Promise<ServiceReply<Event>> {
    const send = (reqid: string) => this.deliver('aitool', { ...this.askerFields, aitype, data: { ...data, reqid } });
    return this.callService(event, send, `aitool:${aitype}`);
  },

  /** What a call has cost comes with its reply, also when it has failed, unless the service tells the balance by itself. */
  payFor({ usedCredits }: Pick<ServiceReply<ReplyEvent>, 'usedCredits'>): void {
    const { aiCredits } = this;
    if (!aiCredits || !usedCredits) return;
    this.aiCredits = { ...aiCredits, availableCredits: Math.max(0, aiCredits.availableCredits - usedCredits) };
    this.editor.redraw();
  },

  /** `send` answers why the service has not taken the call. One with a `key` makes something, which is lost if the user leaves. */
  callService<Event extends ReplyEvent>(
    event: Event,
    send: (reqid: string) => Promise<string | undefined>,
    key = '',
  ): Promise<ServiceReply<Event>> {
    const [mark, patience, late, failed] = calls[event];
    const reqid = requestId(mark);
    const { socket } = this;
    return new Promise((resolve, reject) => {
      const end = (settle: () => void) => {
        clearTimeout(timer);
        socket?.off(event, hear as never);
        this.asked.delete(reqid);
        settle();
      };
      const fail = (reason = failed) => end(() => reject(new Error(reason)));
      const hear = (reply: ServiceReply<Event>) => {
        if (reply.reqid !== reqid) return;
        if (key) this.payFor(reply);
        if (reply.ok) end(() => resolve(reply));
        else fail(reply.error);
      };
      const timer = setTimeout(() => {
        // Nobody waits for it any more, and a model would work on.
        this.send('cancelai', { reqid });
        fail(late);
      }, patience);
      const lose = (reason: unknown) => {
        this.asked.delete(reqid);
        // Our service ends such work with the connection. Another may still answer, once the window is back.
        if (this.isNumbered) fail((reason as Error).message);
      };
      this.asked.set(reqid, { key, sent: Date.now(), end: lose });
      socket?.on(event, hear as never);
      void send(reqid).then((refusal) => refusal && fail(refusal));
    });
  },
} satisfies ThisType<RoomController>;

/** Names a request of this window. */
export const requestId = (mark: string): string => `${mark}_${Date.now()}_${Math.floor(Math.random() * 100_000)}`;

/** The user's choice among the models of a kind. */
function chosen(kind: 'modeltype' | 'imagemodeltype'): object {
  const model = qz_main.hvoController?.selectedModels[kind];
  return model ? { [kind]: model } : {};
}
