import { display_ActionIndicator } from './notices.ts';

declare global {
  interface QZ_EditorController {
    agentBridgeController?: QZ_AgentBridgeController;
  }

  /** What common code asks of the bridge to an agent on this machine; its controller merges its class. */
  interface QZ_AgentBridgeController {
    isConnected(): boolean;
    /** Opens and closes the panel in which the user connects an agent. */
    headerToggleHandler(): void;
    /** Its answer to what an artifact asks; nothing where it gives none. */
    artifactAi(prompt: string, options?: { readonly json?: boolean }): Promise<string> | undefined;
  }
}

/** In characters. */
export const AI_PROMPT_MAXLEN = 1000;

/** Tells the user, so that the caller has only to stop. */
export function isPromptTooLong(prompt: string): boolean {
  const isTooLong = prompt.trim().length > AI_PROMPT_MAXLEN;
  if (isTooLong) display_ActionIndicator(`Prompt cannot be more than ${AI_PROMPT_MAXLEN} characters.`);
  return isTooLong;
}

/** Limits the prompt fields of the page, those of quick toolbars whenever one takes the focus. */
export function applyAIPromptMaxLen(lifetime: AbortSignal): void {
  for (const id of ['qzModifyWithAIPrompt', 'qzAIToolImgPrompt', 'qzAIToolSourceUIFromURL']) limit(document.getElementById(id));
  const limitFocused = ({ target }: Event) => {
    if (target instanceof Element && /^qzComponentAI(?:Text|Image)Prompt_/.test(target.id)) limit(target);
  };
  document.getElementById('qzComponentQuickSettingsHolder')?.addEventListener('focusin', limitFocused, { signal: lifetime });
}

/** Whether AI may be used in this window. For a file of this machine that takes an agent, to which the user is led. */
export function requireAI(): boolean {
  if (!qz_main.FILEMODE || localAIConnected()) return true;
  const bridge = qz_main.editorController?.agentBridgeController;
  display_ActionIndicator(bridge ? 'Connect your local agent to use AI on a local file.' : 'AI is not available for local files.');
  bridge?.headerToggleHandler();
  return false;
}

/** Whether the window shows what the AI does. In a file of this machine that leads to the user's own agent, where there can be one. */
export const offersAI = (): boolean => !qz_main.FILEMODE || qz_main.editorController?.agentBridgeController !== undefined;

export function localAIConnected(): boolean {
  return qz_main.editorController?.agentBridgeController?.isConnected() ?? false;
}

function limit(field: Element | null): void {
  field?.setAttribute('maxlength', String(AI_PROMPT_MAXLEN));
}
