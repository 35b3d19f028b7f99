import './connected-apps.css';
import type { App } from '#contract/automations/catalogue.ts';
import type { ConnectorAnswer } from '#contract/rooms/connected-apps.ts';
import type { AskedRequest } from '#editor/generating/asking.ts';
import { composerHint } from '#subjects/assistant/ConversationView.ts';
import type { AskSignIns } from '#subjects/connected-apps/SigningIn.ts';
import { SigningIn } from '#subjects/connected-apps/SigningIn.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { BoardAssistant } from '../assistant/BoardAssistant.ts';
import { openConnections } from './connections.ts';
import { appPill } from './pill.ts';
import { welcomeCard } from './welcome.ts';

/** A prompt that an app can be applied to. Its id is the one by which that prompt asks. */
export interface Surface {
  readonly id: string;
  /** Another app is applied, or none. */
  onApply(app: App | undefined): void;
  /** Puts a prompt that the app suggests into the field, and the user there. `pill` says beside which of its fields it was picked. */
  onInjectPrompt(prompt: string, pill: string): void;
}

/** The prompt of Veka, whose app also shows in the box of the top bar. */
const primary = 'chat';
export const boxPill = 'qzMindcoveAIBoxSourceIndicator';

/** The apps of the user, and the prompts of this board that draw on them. */
export class AIConnectors extends SigningIn {
  apps: readonly App[] = [];
  loaded = false;
  /** The id of the app of each prompt, as long as the board is open. */
  readonly activeBySurface = new Map<string, string>();
  private readonly surfaces = new Map<string, Surface>();
  private readonly listeners = new Set<() => void>();

  constructor(readonly editor: BoardController) {
    super();
    qz_main.rtc?.joins.push((asked, prompt) => this.join(asked, prompt));
    this.registerSurface({
      id: primary,
      onApply: (app) => void this.tellVeka(app),
      onInjectPrompt: (prompt, pill) => {
        if (pill === boxPill && qz_main.aiBoxController)
          qz_main.aiBoxController.write(this.suggested(qz_main.aiBoxController.text, prompt));
        else void this.assistant().then((assistant) => assistant?.takeSuggestion(prompt));
      },
    });
  }

  get all(): readonly App[] {
    return this.apps;
  }

  /** Whether apps can be connected. They belong to the service: a project file has none. */
  get isOffered(): boolean {
    return !qz_main.FILEMODE && qz_main.rtc !== undefined;
  }

  protected readonly ask: AskSignIns = (name, fields) => this.call(fields, name) as Promise<never>;

  private call(data: object, calltype: string): Promise<ConnectorAnswer> {
    const { rtc } = qz_main;
    return rtc ? rtc.connectorManagerCall(data, calltype) : Promise.reject(new Error('There is no connection to the service.'));
  }

  onChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  redraw(): void {
    for (const listener of this.listeners) listener();
  }

  /** What is known shows at once, and what has changed a little later. */
  async reload(): Promise<void> {
    const { apps } = await this.call({}, 'list');
    if (apps) this.ingestListing(apps);
  }

  ingestListing(apps: readonly App[]): void {
    const isKnown = this.loaded && JSON.stringify(apps) === JSON.stringify(this.apps);
    this.apps = apps;
    this.loaded = true;
    if (isKnown) return;
    for (const [surface, id] of this.activeBySurface) {
      const app = apps.find((each) => each.id === id);
      // One that has run out stays, and offers to sign in again.
      if (app?.connected || app?.expired) this.surfaces.get(surface)?.onApply(app);
      else this.clear(surface);
    }
    this.redraw();
  }

  // Prompts

  registerSurface(surface: Surface): void {
    this.surfaces.set(surface.id, surface);
  }

  activeApp(surface: string = primary): App | undefined {
    const id = this.activeBySurface.get(surface);
    return this.apps.find((app) => app.id === id);
  }

  /** Lets the user choose an app for a prompt. */
  open(surface: string = primary): void {
    if (this.isOffered) void openConnections(this, surface);
  }

  /** Lets the user choose an app for a component. */
  openFor(surface: Surface): void {
    this.registerSurface(surface);
    this.open(surface.id);
  }

  apply(appId: string, surface: string = primary): void {
    if (!this.surfaces.has(surface)) return;
    this.activeBySurface.set(surface, appId);
    const app = this.activeApp(surface);
    this.surfaces.get(surface)?.onApply(app);
    if (surface === primary && app) void this.welcome(app);
    this.redraw();
  }

  clear(surface: string = primary): void {
    if (!this.activeBySurface.delete(surface)) return;
    this.surfaces.get(surface)?.onApply(undefined);
    this.redraw();
  }

  /** What an empty prompt says, where an app is applied to it. */
  hintOf(surface: string): string | undefined {
    const app = this.activeApp(surface);
    return app && (app.guidance?.placeholder || composerHint);
  }

  /** Stands in a prompt that has an app. `leave` gives the prompt the focus once it is gone. */
  pill(surface: string, leave: () => unknown, id?: string): unknown {
    return appPill(this, surface, leave, id);
  }

  inject(prompt: string, surface: string = primary, pill = ''): void {
    this.surfaces.get(surface)?.onInjectPrompt(prompt, pill);
  }

  /** A suggestion takes the place of an earlier one; what the user has written stays, before it. */
  suggested(written: string, prompt: string): string {
    const isSuggestion = this.apps.some(({ guidance }) => guidance?.tips.includes(written.trim()));
    return !written.trim() || isSuggestion ? prompt : `${written.trimEnd()}\n${prompt}`;
  }

  // Veka

  private async assistant(): Promise<BoardAssistant | undefined> {
    return (await this.editor.use('hvoController')) as BoardAssistant | undefined;
  }

  private async tellVeka(app: App | undefined): Promise<void> {
    if (app) qz_main.autopilotController?.disarm();
    (await this.assistant())?.showHint();
    qz_main.aiBoxController?.renderNow();
  }

  /** Says in the conversation what can be asked now. */
  private async welcome(app: App): Promise<void> {
    const assistant = await this.assistant();
    assistant?.conversation.addCard(() => welcomeCard(app, (tip) => this.inject(tip)));
    assistant?.openChat();
  }

  // Requests

  /** Brings what the app of the prompt holds about its words. */
  private async join(asked: AskedRequest, surface: string): Promise<AskedRequest> {
    const app = this.activeApp(surface);
    const persona = qz_main.personaController?.openChatOf(surface);
    if (!app || persona?.isConfirming) return asked;
    const { userPrompt: words = asked.prompt } = asked;
    const chat = surface === primary ? qz_main.hvoController : persona;
    const read = async () => qz_main.rtc?.connectorProxyCall('read', [app.id], { words, isTalk: chat !== undefined });
    const content = await (chat?.thinking ? chat.conversation.step(`Reading ${app.name}`, '', read) : read());
    return { ...asked, content: [asked.content, content].filter(Boolean).join('\n\n') };
  }
}

declare global {
  interface QZ_Main {
    aiConnectorsController?: AIConnectors;
  }
}
