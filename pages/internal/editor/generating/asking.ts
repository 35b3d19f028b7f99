import { wasStored } from '#common/kept/typing.ts';
import { alert } from '#common/widgets/questions.ts';
import type { PilotAction, PilotReply, PilotView } from '#contract/ai/autopilot.ts';
import type { Rework } from '#contract/ai/hands.ts';
import type { AIAnswer, AICreditsAnswer, OfferedModels, RequestData } from '#contract/ai/requests.ts';
import { accountFields } from '#subjects/account/account-fields.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { Renderable } from '../components/base/rendering.ts';
import type { QZ_ImageComp } from '../components/pictures/QZ_ImageComp.ts';
import type { Frame } from '../components/sections/Frame.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { RoomController } from '../room/RoomController.ts';
import { textsOf } from './changing.ts';
import { fillComponent } from './fill-component.ts';
import { loadAITools } from './load-ai-tools.ts';
import { requestId } from './service-calls.ts';

/** How long the service may take for one step of an autopilot, in milliseconds. */
const pilotPatience = 90_000;

/** In milliseconds, until a request that the service has not taken on may be lost. */
const takingPatience = 20_000;

/** Several requests that go out together tell it once. */
let isTellingOfCredits = false;

/** A request of a window to the AI; `reqid` is added. */
export type AskedRequest = Partial<Omit<RequestData, 'reqid'>> & { prompt: string; charts?: boolean };

/** A request that the AI has not answered yet. */
export interface WaitingRequest {
  /** The component that it is for, or what it asks. Empty where nothing is made. */
  readonly key: string;
  /** In milliseconds since the epoch. */
  readonly sent: number;
  end(answer: AIAnswer | Error): void;
}

/**
 * Adds to a request what the user has joined to the prompt that asks, such as a skill, a brand kit or a connected app. The prompt is the id
 * of a component, "chat" for the conversation with the assistant, and empty for all else.
 */
export type Join = (asked: AskedRequest, prompt: string) => AskedRequest | Promise<AskedRequest>;

/**
 * What a window asks of the AI. Each request is one promise, which ends with the answer or with a sentence for the user: `tellProblem`
 * shows it. Its signal cancels the work of the model too.
 */
export const askingOperations = {
  /** The answer is in `aiCredits`. */
  aiGetCredits(): void {
    this.send('getaicredits', { ...accountFields(), ...(qz_main.IDEAMODE && { app: this.app }) });
  },

  /** Has the content of a component written, or changed where `data` has what is `present`. It ends when the component has it. */
  async generateAIComp(data: AskedRequest, compid: string | undefined, comptype: string, signal?: AbortSignal): Promise<AIAnswer> {
    this.checkCredits();
    const { editor } = this;
    const component = compid ? editor.getComponentById(compid) : null;
    const asking = { comptype, compid, creator: accountFields().userobj.username, ...(data.charts && { charts: true }), data };
    if (!component) return this.askAI('gencompdata', asking, compid ?? 'comp', signal);
    const { page } = editor;
    const changed = data.present === undefined ? undefined : textsOf(component);
    const held = component.SECTION ? (component as Frame).contents.map(({ cid }) => cid) : undefined;
    return this.glowing(component.eid, async () => {
      const answer = await this.askAI('gencompdata', asking, component.eid, signal);
      if (answer.aitype)
        await this.showAnswer(answer, { frame: component.cid, isChange: changed !== undefined, held, present: data.present }, page);
      else await fillComponent(editor, component, page, answer, changed);
      return answer;
    });
  },

  /** Asks for anything else by its `aitype`, and ends when what came is on the page. `component` or `fromconvert` says what it is about. */
  async aiToolSync(
    data: AskedRequest,
    aitype: string,
    signal?: AbortSignal,
  ): Promise<AIAnswer & { readonly made: readonly QZ_Component[] }> {
    this.checkCredits();
    const { page } = this.editor;
    return this.glowing(String(data.component ?? data.fromconvert ?? ''), async () => {
      const screen = aitype === 'genui' ? aboutScreen(this.editor, data) : {};
      const answer = await this.askAI('aitool', { aitype, data: { ...data, ...screen } }, `aitool:${aitype}`, signal);
      return { ...answer, made: await this.showAnswer(answer, data, page) };
    });
  },

  /** Has a skill drafted for a board, or several to choose from. */
  async generateIdeaSkill(prompt: string, outputType: string, random: boolean, signal: AbortSignal): Promise<AIAnswer> {
    this.checkCredits();
    const data = { prompt, outputType, ...(random && { random }) };
    return this.askAI('aitool', { aitype: 'genideaskill', data }, 'aitool:genideaskill', signal);
  },

  /** Has a skill drafted for the wireframing editor, whose skills may also read. */
  async generateLTSkill(prompt: string, skillType: string, signal: AbortSignal): Promise<AIAnswer> {
    this.checkCredits();
    return this.askAI('aitool', { aitype: 'genltskill', data: { prompt, skillType } }, 'aitool:genltskill', signal);
  },

  /** Makes of several components a finished screen or another one, or draws their pictures. */
  async reworkSelection(deed: Rework, members: readonly QZ_Component[], prompt: string, signal: AbortSignal): Promise<void> {
    this.checkCredits();
    await (await import('./rework-selection.ts')).reworkSelection(this, deed, { members, prompt, signal });
  },

  /** Lets the user have a finished picture made of what a component shows. */
  async renderPicture(component: Renderable): Promise<void> {
    // What is drawn goes into the library.
    if (!this.editor.EDITOR || !(await this.editor.use('imageController'))?.mayUpload()) return;
    this.checkCredits();
    const [{ openRendering }, offered] = await Promise.all([
      import('./rendering/open-rendering.ts'),
      this.offeredModels().catch(() => null),
    ]);
    await openRendering(this.editor, component, offered?.imagemodeltype ?? []);
  },

  /** Has a picture taken apart into layers, which come beside it as a design or as the scene of a video. */
  async splitPicture(picture: QZ_ImageComp, kind: 'design' | 'video'): Promise<void> {
    if (!this.editor.EDITOR || !(await this.editor.use('imageController'))?.mayUpload()) return;
    this.checkCredits();
    await (await import('./rendering/split-picture.ts')).splitPicture(this, picture, kind);
  },

  /** Brings onto the page what an answer has a builder for; `data` says what it was asked for. */
  async showAnswer(answer: AIAnswer, data: object, page: QZ_Page | null): Promise<readonly QZ_Component[]> {
    const { aitype } = answer;
    return aitype ? (await loadAITools(this.editor)).showResults({ ...answer, aitype, data: { ...data, ...answer.data } }, page) : [];
  },

  /** Lets a component glow while the work on it goes on. */
  async glowing<Result>(eid: string, work: () => Promise<Result>): Promise<Result> {
    this.editor.setCompGenerating(eid, true);
    try {
      return await work();
    } finally {
      this.editor.setCompGenerating(eid, false);
    }
  },

  /** Tells the assistant of the service something. Answers why that was not taken. */
  async halvoroCall(data: object, calltype: string): Promise<string | undefined> {
    return this.deliver('halvoro', { ...this.askerFields, source: this.app, calltype, data });
  },

  /** Has the service decide the next step of an autopilot. It always answers. */
  autopilotCall(view: PilotView | { readonly op: 'end'; readonly runId: string }): Promise<PilotReply> {
    if (!this.socket?.connected) return Promise.resolve({ ok: false, error: 'Not connected to the Quazel server.' });
    const reqid = requestId('ap');
    return new Promise((resolve) => {
      const end = (answer: AIAnswer | Error) => {
        clearTimeout(timer);
        this.asked.delete(reqid);
        const { action } = Object(answer instanceof Error ? undefined : answer.data) as { action?: PilotAction };
        const error = answer instanceof Error ? answer.message : 'The service has decided nothing.';
        resolve(action ? { ok: true, action } : { ok: false, error });
      };
      const timer = setTimeout(end, pilotPatience, new Error('The server did not answer in time.'));
      // Nobody answers that a run has ended.
      if (view.op === 'next') this.asked.set(reqid, { key: '', sent: Date.now(), end });
      void this.halvoroCall({ ...view, reqid }, 'autopilot').then((refusal) => {
        if (refusal || view.op === 'end') end(new Error(refusal));
      });
    });
  },

  /** What the servers of the AI offer now. */
  async offeredModels(): Promise<OfferedModels> {
    const { data } = await this.askAI('getaimodels', { data: { prompt: '' } }, '');
    return data as OfferedModels;
  },

  /** Adds the user's choice of models to a request, and what skills and the like bring along. */
  async joinAll(data: AskedRequest, prompt = ''): Promise<AskedRequest> {
    const models = Object.entries(qz_main.hvoController?.selectedModels ?? {}).filter(([, model]) => model);
    // A prompt box has a model of its own.
    let joined: AskedRequest = { ...Object.fromEntries(models), ...data };
    for (const join of this.joins) joined = await join(joined, prompt);
    return joined;
  },

  /** Refuses at once where nothing could answer. */
  async askAI(
    cmd: string,
    { data, ...fields }: { data: AskedRequest; [field: string]: unknown },
    key: string,
    signal?: AbortSignal,
  ): Promise<AIAnswer> {
    // A prompt box asks for something beside it, and a screen for another one like it.
    const asking = { genprompt: data.fromconvert, genwireframelite: data.component }[String(fields.aitype)];
    const joined = await this.joinAll(data, String(fields.compid ?? asking ?? ''));
    signal?.throwIfAborted();
    const own = await this.askOwnAgent(cmd, { ...fields, data: joined }, key, signal);
    if (own) return own;
    if (!this.isInRoom) await this.firstJoin(signal);
    signal?.throwIfAborted();
    const { socket, sessionID } = this;
    if (!socket?.connected) throw new Error(qz_main.FILEMODE ? 'This needs a cloud project.' : 'There is no connection to the service.');
    const { imageurl = '' } = joined as { imageurl?: string };
    const picture = imageurl.startsWith('data:') && { imageurl: await this.sendPicture(imageurl) };
    signal?.throwIfAborted();
    const reqid = `ai_${crypto.randomUUID()}`;
    const cancel = () => {
      this.send('cancelai', { reqid });
      this.asked.get(reqid)?.end(signal?.reason);
    };
    signal?.addEventListener('abort', cancel, { once: true });
    let late: ReturnType<typeof setTimeout> | undefined;
    try {
      const answer = await new Promise<AIAnswer>((resolve, reject) => {
        const end = (answer: AIAnswer | Error) => (answer instanceof Error ? reject(answer) : resolve(answer));
        this.asked.set(reqid, { key, sent: Date.now(), end });
        const message = {
          ...this.askerFields,
          ...(cmd === 'gencompdata' && { app: this.app }),
          ...fields,
          data: { ...joined, ...picture, reqid },
          sessionID,
          cmd,
        };
        let isTaken = false;
        const giveUp = () => {
          if (isTaken || !this.asked.has(reqid)) return;
          this.send('cancelai', { reqid });
          reject(new Error("Quazel servers didn't answer. Please try again in a moment."));
        };
        // The request is lost if the service answers a later one first. A slow service answers in order, and one that is gone ends the
        // connection.
        const askLater = () => socket.emit('sendmsg', { sessionID, cmd: 'getaicredits' }, giveUp);
        // A service that only passes messages on never says that it has one.
        if (this.isNumbered) late = setTimeout(askLater, takingPatience);
        socket.emit('sendmsg', message, (reply) => {
          isTaken = true;
          clearTimeout(late);
          if ('refused' in reply) reject(new Error(reply.refused));
        });
      });
      wasStored([{ now: data.prompt }]);
      return answer;
    } finally {
      clearTimeout(late);
      this.asked.delete(reqid);
      signal?.removeEventListener('abort', cancel);
    }
  },

  /** The service reads a picture from an address. */
  async sendPicture(data: string): Promise<string> {
    const [{ fileOf }, { uploadPromptPicture: uploadPicture }] = await Promise.all([
      import('#common/media/data-file.ts'),
      import('#subjects/assistant/upload-prompt-picture.ts'),
    ]);
    const { id = '', company = '' } = this.editor.projectObj ?? {};
    return (await uploadPicture(fileOf(data), id, company)).imageUrl;
  },

  /** Nothing where the user has no agent of their own, or where that leaves it to the service. */
  async askOwnAgent(cmd: string, request: { data: AskedRequest }, key: string, signal?: AbortSignal): Promise<AIAnswer | undefined> {
    const agent = qz_main.editorController?.agentBridgeController;
    if (!agent?.isConnected() || (cmd !== 'gencompdata' && cmd !== 'aitool')) return undefined;
    const reqid = `ai_${crypto.randomUUID()}`;
    // The agent's answer does not come by this connection.
    this.asked.set(reqid, { key, sent: Date.now(), end: () => {} });
    try {
      const answer = await agent.generate({ ...request, cmd }, signal);
      return answer && { ...answer, cmd, reqid };
    } finally {
      this.asked.delete(reqid);
    }
  },

  /** When each of the requests under way was sent, by what it is for. One without a key makes nothing that could be lost. */
  get genPending(): ReadonlyMap<string, number> {
    return new Map(Array.from(this.asked.values()).flatMap(({ key, sent }) => (key ? [[key, sent]] : [])));
  },

  /** No answer finds its way to this window any more. */
  loseRequests(): void {
    for (const { end } of this.asked.values()) end(new Error('The connection was lost before the AI had answered.'));
    qz_main.hvoController?.failActiveTurn(
      "The connection to Quazel dropped while Veka was working, so the response can't reach this session. Please resend your message.",
    );
  },

  /** An agent of the user's own costs none. */
  checkCredits(): void {
    if (qz_main.editorController?.agentBridgeController?.isConnected()) return;
    if (!this.aiCredits || this.aiCredits.availableCredits > 0) return;
    const exhausted = 'You have exhausted your AI credits for the current period. Try again later';
    if (!isTellingOfCredits)
      void alert(exhausted).finally(() => {
        isTellingOfCredits = false;
      });
    isTellingOfCredits = true;
    throw new DOMException(exhausted, 'AbortError');
  },

  get app(): string {
    return qz_main.IDEAMODE ? 'mindcove' : 'lattico';
  },

  /** The user and the project of a request. Only a board always says that it is one. */
  get askerFields(): object {
    const { id: projectid, company: projectclientid } = this.editor.projectObj ?? {};
    return { ...accountFields(), projectid, projectclientid, ...(qz_main.IDEAMODE && { app: this.app }) };
  },
} satisfies ThisType<RoomController>;

/**
 * How a screen is drawn is no matter of the model; the window that draws it reads the user's own words. The model hears them as they are
 * written.
 */
function aboutScreen(
  { fixedPageSize: modifyData }: Pick<EditorController, 'fixedPageSize'>,
  { prompt, userPrompt }: AskedRequest,
): Partial<AskedRequest> {
  const words = withoutLook(String(userPrompt ?? prompt));
  return { prompt: withoutLook(prompt).toLowerCase(), userPrompt: words, ...(modifyData && { modifyData }) };
}

/** Takes out the first of each word that asks for the hand-drawn look. */
const withoutLook = (words: string) =>
  ['sketchy', 'hand-drawn', 'handdrawn', 'rough'].reduce((left, word) => left.replace(new RegExp(`\\b${word}\\b`, 'i'), ''), words);

/** Another service names the request among what it was asked, or only what it was about. */
function takeAnswer({ asked }: RoomController, answer: AIAnswer): void {
  // A request that some service passes on to all.
  if ('userobj' in answer) return;
  const key = answer.cmd === 'aitool' ? `aitool:${answer.aitype}` : (answer.compid ?? 'comp');
  const reqid = answer.reqid ?? answer.data?.reqid;
  const waiting = reqid ? asked.get(String(reqid)) : [...asked.values()].find((each) => each.key === key);
  waiting?.end(answer.error ? new Error(answer.error) : answer);
}

export const answerReceivers = {
  gencompdata: takeAnswer,
  aitool: takeAnswer,
  autopilot: takeAnswer,
  convertdesign2code: takeAnswer,
  getaimodels: takeAnswer,
  getaicredits(room: RoomController, { totalCredits, availableCredits, writes = room.aiCredits?.writes }: AICreditsAnswer) {
    room.aiCredits = { totalCredits, availableCredits, ...(writes && { writes }) };
  },
};
