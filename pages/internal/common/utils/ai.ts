import { QZ_DerezManager } from '../managers.ts';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { display_ActionIndicator } from './notices.ts';
import { readStored, removeStored, writeStored } from './storage.ts';

declare global {
  interface QZ_Main {
    /** The page that says how to get a language model. */
    openAISettings?(): Promise<void>;
  }

  interface QZ_EditorController {
    agentBridgeController?: QZ_AgentBridgeController;
  }

  /** What common code asks of the bridge to an agent on this machine; its controller merges its class. */
  interface QZ_AgentBridgeController {
    isConnected(): boolean;
    /** Opens and closes the panel in which the user connects an agent. */
    headerToggleHandler(): void;
    /** The agent's answer to what an artifact asks; nothing where it gives none. */
    artifactAi(prompt: string, options?: { readonly json?: boolean }): Promise<string> | undefined;
  }
}

/** The longest prompt for the AI, in characters. */
export const AI_PROMPT_MAXLEN = 1000;

/** Whether a prompt is too long. It tells the user, so that the caller has only to stop. */
export function isPromptTooLong(prompt: string): boolean {
  const isTooLong = prompt.trim().length > AI_PROMPT_MAXLEN;
  if (isTooLong) display_ActionIndicator(`Prompt cannot be more than ${AI_PROMPT_MAXLEN} characters.`);
  return isTooLong;
}

/** Limits the prompt fields of the page, those of quick toolbars whenever one takes the focus. @public */
export function applyAIPromptMaxLen(lifetime: AbortSignal): void {
  for (const id of ['qzModifyWithAIPrompt', 'qzAIToolImgPrompt', 'qzAIToolSourceUIFromURL']) limit(document.getElementById(id));
  const limitFocused = ({ target }: Event) => {
    if (target instanceof Element && /^qzComponentAI(?:Text|Image)Prompt_/.test(target.id)) limit(target);
  };
  document.getElementById('qzComponentQuickSettingsHolder')?.addEventListener('focusin', limitFocused, { signal: lifetime });
}

/** Stored while there is none: else what needs one would show for a moment in each new window. */
const lackKey = 'qzLacksModel';

/** The model that the service has told last; undefined before it has told any. */
let model: string | null | undefined = readStored<boolean>(lackKey) ? '' : undefined;

/** Whether the service knows of no language model, so that nothing can be asked of the AI. */
export const lacksModel = (): boolean => model === '' || model === null;

/** Answers its name: empty where none runs, null where the AI is switched off. */
export async function findModel(): Promise<string | null | undefined> {
  // Another kind of service cannot say, and has one.
  model = await QZ_DerezManager.findAIModel(QZ_UserSession.getUser()).catch(() => undefined);
  if (lacksModel()) writeStored(lackKey, true);
  else removeStored(lackKey);
  return model;
}

/** Asks when the window opens, and as long as there is none whenever the user comes back to it. */
export function followModel(changed: () => void, lifetime: AbortSignal): void {
  const ask = async () => {
    const lacked = lacksModel();
    await findModel();
    if (lacksModel() !== lacked) changed();
  };
  addEventListener('focus', () => lacksModel() && void ask(), { signal: lifetime });
  void ask();
}

/**
 * Whether AI may be used in this window. Without a language model, or an agent for a file of this machine, the user is led to where they
 * get one. Pictures, sounds and the like are made by servers of their own, which need none.
 */
export function requireAI(needsModel = true): boolean {
  if (localAIConnected()) return true;
  if (!qz_main.FILEMODE) {
    if (!needsModel) return true;
    if (lacksModel()) void qz_main.openAISettings?.();
    return !lacksModel();
  }
  const bridge = qz_main.editorController?.agentBridgeController;
  display_ActionIndicator(bridge ? 'Connect your local agent to use AI on a local file.' : 'AI is not available for local files.');
  bridge?.headerToggleHandler();
  return false;
}

/** Whether the window offers AI features. In a local file they lead to the user's own agent, where there can be one. */
export const offersAI = (): boolean => !qz_main.FILEMODE || qz_main.editorController?.agentBridgeController !== undefined;

export function localAIConnected(): boolean {
  return qz_main.editorController?.agentBridgeController?.isConnected() ?? false;
}

function limit(field: Element | null): void {
  field?.setAttribute('maxlength', String(AI_PROMPT_MAXLEN));
}
