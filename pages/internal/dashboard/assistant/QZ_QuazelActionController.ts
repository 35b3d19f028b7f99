/*
 * Turns the function call in a service answer into a step on the dashboard, and hands back what
 * the conversation should say, or undefined when there is nothing to add. A support mail yields
 * only text here, while a project request has its data and the creator checked before the chat is
 * hidden and the creation starts. Both kinds of project meet in begin, which chooses between an AI
 * start and a direct one.
 */
import { tellProblem } from '#common/problems.ts';
import type { AssistantReply, OfferedPack } from '#contract/ai/assistant.ts';
import type { DashboardCalls, WindowCall } from '#contract/ai/hands.ts';
import type { Execute } from '#subjects/assistant/Conversation.ts';
import type { DerezCreateController } from '#subjects/workspaces/create/DerezCreateController.ts';
import { blankBoard, blankWireframe, type Start } from '#subjects/workspaces/create/starts.ts';

type Reply = AssistantReply & { readonly function: WindowCall };
type Project = NonNullable<DashboardCalls['create_project']['data']>;

/** Carries out on the dashboard what the service's answers ask for. */
export class QZ_QuazelActionController {
  constructor(
    private readonly creator: () => Promise<DerezCreateController>,
    private readonly hideChat: () => unknown,
  ) {}

  /** The user begins a wireframe with a pack that was offered. */
  async addPack({ id, name }: OfferedPack): Promise<void> {
    await (await this.creator()).openNewProjectScreen({ ...blankWireframe, id, name, tradeloft: true });
  }

  /** Answers what the user reads; a call that is not known here ends without a word. */
  async execFunction(reply: Reply): ReturnType<Execute> {
    const { name, result } = reply.function;
    const told = String(result);
    // What has come of the mail takes the place of what was said before it went, unless that was about other things too.
    if (name === 'send_support_email') return (reply.functions ?? []).length > 1 ? told : { instead: told, why: told };
    // Object turns a null or undefined result into an empty object, so the handler finds no data
    // instead of failing on the destructuring.
    return name === 'create_project' ? this.handleCreateProject(Object(result), reply) : undefined;
  }

  private async handleCreateProject({ data }: DashboardCalls['create_project'], { answer }: Reply): Promise<string | undefined> {
    // An answer with text of its own speaks for itself; the apology fills in only where the user
    // would read nothing.
    if (!data) return answer ? undefined : "Sorry, I couldn't start that project. Please try again.";
    // Asked before the chat is hidden, so that the refusal is read in a chat still open.
    if ((await this.creator()).isOpen) return 'You are making another project just now. Ask me again when that is done.';
    this.hideChat();
    const { projectType, creationMethod, projectTitle, templateId, aiPrompt, uikitType } = data;
    // Not awaited, so the reply ends while the project is still being made; a later failure goes
    // to tellProblem, as no caller is left to catch it.
    if (projectType === 'wireframe')
      this.initiateWireframeCreation(creationMethod, projectTitle, templateId, aiPrompt, uikitType).catch(tellProblem);
    if (projectType === 'mindcove') this.initiateMindcoveCreation(creationMethod, projectTitle, templateId, aiPrompt).catch(tellProblem);
    return undefined;
  }

  private initiateWireframeCreation(
    creationMethod: Project['creationMethod'],
    projectTitle: string,
    templateId: string,
    aiPrompt: string,
    uikitType: string,
  ): Promise<unknown> {
    const start = uikitType ? { ...blankWireframe, id: uikitType, tradeloft: true } : blankWireframe;
    return this.begin(start, creationMethod, projectTitle, templateId, aiPrompt);
  }

  private initiateMindcoveCreation(
    creationMethod: Project['creationMethod'],
    projectTitle: string,
    templateId: string,
    aiPrompt: string,
  ): Promise<unknown> {
    return this.begin(blankBoard, creationMethod, projectTitle, templateId, aiPrompt);
  }

  private async begin(
    start: Start,
    creationMethod: Project['creationMethod'],
    title: string,
    templateId: string,
    words: string,
  ): Promise<unknown> {
    const creator = await this.creator();
    // An AI start needs words: 'ai' with an empty prompt falls through to direct creation.
    if (creationMethod === 'ai' && words) return creator.startWithAI({ words }, { start, title });
    // A template's id takes the place of the start's, even of one set from uikitType: kit 'k1'
    // with template 't1' is created from 't1'. Without a title the template goes by the start's
    // name.
    return creator.createDirectly(templateId ? { ...start, id: templateId, name: title || start.name, isTemplate: true } : start, title);
  }
}
