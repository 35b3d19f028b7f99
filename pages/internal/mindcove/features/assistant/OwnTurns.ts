import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { AssistantNews, Question } from '#contract/ai/assistant.ts';

interface Told {
  receive(news: Omit<AssistantNews, 'cmd'>): void;
  /** Has the service answer in place of the agent. Answers why it does not. */
  askService(data: object, calltype: string): Promise<string | undefined>;
}

export const lostConnection = 'Lost connection to the local bridge.';

/** Turns of the conversation that the user's own agent answers. */
export class OwnTurns {
  /** A turn is under way with the agent. */
  isAnswering = false;
  /** The turn that the user waits for. */
  private wanted = '';

  constructor(private readonly told: Told) {}

  /** What the service would be told. */
  async call(given: object, calltype: string): Promise<string | undefined> {
    const { agent } = this;
    const data = given as Record<string, unknown>;
    if (calltype === 'getresponse') return this.send(data.query as Question);
    if (calltype === 'cancelrequest') {
      const { isAnswering } = this;
      this.isAnswering = false;
      this.wanted = '';
      if (isAnswering) agent?.cancelChat();
      // The agent had no time for this turn, or has come during it.
      else if (!qz_main.FILEMODE) return this.told.askService(data, calltype);
    }
    if (calltype === 'resetmemory') agent?.forget(String(data.sessionid));
    if (calltype === 'notifycomplete' && !qz_main.FILEMODE) return this.told.askService(data, calltype);
    return undefined;
  }

  private get agent() {
    return qz_main.agentBridgeController;
  }

  private async send(query: Question): Promise<string | undefined> {
    const { reqid } = query;
    const { receive } = this.told;
    this.wanted = reqid;
    const offered = await qz_main.rtc?.offeredModels().catch(() => undefined);
    if (this.wanted !== reqid) return undefined;
    const isTaken = this.agent?.sendChat(
      query.question,
      {
        onDelta: (text) => receive({ reqid, text }),
        onStep: (step) => receive({ reqid, step }),
        onDone: (ok, data, error = '') => {
          this.isAnswering = false;
          receive({ reqid, ...(ok && data ? { data } : { error: explain(error) }) });
        },
      },
      { query, canDraw: Boolean(offered?.imagemodeltype.length), user: QZ_UserSession.getUser().firstName },
    );
    this.isAnswering = isTaken === true;
    return isTaken ? undefined : this.fallbackToServer(query);
  }

  /** Asks the service instead, with the picture that the agent would have had. */
  private async fallbackToServer(query: Question): Promise<string | undefined> {
    if (qz_main.FILEMODE)
      return 'Your local agent is no longer connected, and a local file cannot use Quazel AI. Reconnect it and try again.';
    const { attachedImageUrl: picture } = query;
    const sent = picture?.startsWith('data:') && { attachedImageUrl: await qz_main.rtc?.sendPicture(picture) };
    return this.told.askService({ query: { ...query, ...sent } }, 'getresponse');
  }
}

const explain = (error: string): string =>
  qz_main.FILEMODE && error === lostConnection ? `${error} Reconnect your local agent and try again.` : error;
