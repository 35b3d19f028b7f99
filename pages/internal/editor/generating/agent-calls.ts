/*
 * Sends a request to the service and waits for the reply that carries the same `reqid`. Both
 * operations hand `replyTo` a way to send, a time limit and the sentences for failure; it listens
 * on the socket and settles once. These requests are not entered in `asked`, so `replyTo` must
 * watch for a lost connection itself.
 */
import type { PictureSlot } from '#contract/ai/agent-frames.ts';
import type { ServiceReplies, ServiceReply } from '#contract/rooms/agent-calls.ts';
import type { RoomController } from '../room/RoomController.ts';

/** In milliseconds. Reading a page takes a moment, ten pictures many minutes. */
const [webPatience, mediaPatience] = [60_000, 15 * 60_000];

/** Makes the calls to the service that the user's own agent asks for. */
export const agentCallOperations = {
  async webExtractCall(op: string, url: string): Promise<unknown> {
    const send = (reqid: string) => this.halvoroCall({ op, url, reqid }, 'webextract');
    const told = { late: 'The site did not answer in time.', failed: 'The site could not be read.' };
    return (await replyTo(this, 'qz-webextract-reply', 'wx', webPatience, told, send)).data;
  },

  /** At most ten pictures. They come into the library of the project. */
  async bridgeMediaFill(slots: readonly PictureSlot[]): Promise<Pick<ServiceReply, 'items' | 'dropped'>> {
    const { imagemodeltype } = qz_main.hvoController?.selectedModels ?? {};
    const { id: projectid, company: projectclientid } = this.editor.projectObj ?? {};
    const told = { late: 'Image generation timed out.', failed: 'Image generation failed' };
    const { items = [], dropped = 0 } = await replyTo(this, 'qz-bridgemedia-reply', 'bm', mediaPatience, told, (reqid) => {
      // The model is named only if the user has chosen one.
      const data = { reqid, prompt: '', slots, ...(imagemodeltype && { imagemodeltype }) };
      return this.deliver('aitool', { aitype: 'genbridgemedia', app: this.app, projectid, projectclientid, data });
    });
    return { items, dropped };
  },
} satisfies ThisType<RoomController>;

/** Ends with the reply, with a sentence, or with the connection. */
function replyTo(
  { socket }: RoomController,
  event: keyof ServiceReplies,
  prefix: string,
  patience: number,
  { late, failed }: { readonly late: string; readonly failed: string },
  send: (reqid: string) => Promise<string | undefined>,
): Promise<ServiceReply> {
  // Calls under way at once share the same event, so the id tells their replies apart.
  const reqid = `${prefix}_${Date.now()}_${Math.floor(Math.random() * 100_000)}`;
  return new Promise((resolve, reject) => {
    // Each way out passes through here, so neither the timer nor a listener outlives the call.
    const end = (settle: () => void) => {
      clearTimeout(timer);
      socket?.off(event, hear).off('disconnect', lose);
      settle();
    };
    const fail = (reason = failed) => end(() => reject(new Error(reason)));
    const hear = (_name: string, reply: ServiceReply) => {
      if (reply.reqid === reqid) reply.ok ? end(() => resolve(reply)) : fail(reply.error);
    };
    // Drops what the event passes along, which would otherwise become the sentence for the user.
    const lose = () => fail();
    // The third argument reaches `fail` as its reason, so a timeout gives the `late` sentence.
    const timer = setTimeout(fail, patience, late);
    // Listening starts before sending, so that a quick reply is not missed.
    socket?.on(event, hear).on('disconnect', lose);
    // A refusal ends the wait at once; without one, the promise stays open for the reply.
    void send(reqid).then((refusal) => refusal && fail(refusal));
  });
}
