import { tellProblem } from '#common/problems.ts';
import { artworkURL } from '#common/records/asset-addresses.ts';
import { QZ_AIPromptBoxTemplate } from '#common/records/catalogue.ts';
import { isInApplication } from '#common/shell.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { SkillSettings } from '#contract/skills.ts';
import { folderNameOf, skillText } from '#subjects/skills/agent-skill.ts';
import { _showAgentSkillGuideDialog } from '#subjects/skills/guide.ts';
import type { DraftWish, OtherTab, Scope, SkillDraft, SkillHost } from '#subjects/skills/SkillHost.ts';
import { pickSkill } from '#subjects/skills/SkillLibrary.ts';
import { _downloadSkillAsZip, saveSkillFolder } from '#subjects/skills/save-skill.ts';
import { loadOutputTypes, loadSkill, type Skill, takeSkill } from '#subjects/skills/skill.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { RecentSkills } from './RecentSkills.ts';

/** The skills of an editor. In this one they go to the conversation with Veka; a board adds its own in a subclass. */
export class SkillsController<Editor extends EditorController = EditorController> {
  readonly recent: RecentSkills;

  constructor(readonly editor: Editor) {
    this.recent = new RecentSkills(editor);
  }

  /** Lets the user pick a skill for the conversation. */
  async openSkills({ opensChat = true } = {}): Promise<void> {
    const skill = await this.pick();
    if (skill) await this.applyToChat(skill, opensChat);
  }

  /** Lets the user pick a skill for the prompt of a component, in editors where those take skills. */
  openSkillsForQuickPrompt?(component: QZ_Component): Promise<Skill | undefined>;

  /** Lets the user pick a skill for the questions before something is planned, or for a prompt box. */
  openSkillsForIntake(_otherTab?: OtherTab): Promise<Skill | undefined> {
    return this.pick();
  }

  /** Saves a skill that is in no library, such as that of a prompt box, for coding agents. */
  async downloadRecipeAsAgentSkill({ name, description, tags, ...settings }: SkillDraft & SkillSettings): Promise<void> {
    const record = Object.assign(new QZ_AIPromptBoxTemplate(), { name, description, tags });
    const skill = { record, settings };
    const folder = folderNameOf(skill);
    const makes = (await loadOutputTypes())[settings.outputType ?? '']?.label;
    await _downloadSkillAsZip(folder, skillText(skill, makes)).then((savedAs) => _showAgentSkillGuideDialog(folder, savedAs), tellProblem);
  }

  /** Applies the skill that a pack of components leads to. */
  async applySkillByID(id: string): Promise<void> {
    if (!id) return;
    try {
      const loaded = await loadSkill(id, 'This skill is no longer available');
      await this.applyToChat(takeSkill(loaded, this.host));
    } catch (error) {
      display_ActionIndicator((error as Error).message);
    }
  }

  protected pick(scope?: Scope): Promise<Skill | undefined> {
    qz_main.drawController?.hideDrawMode();
    return pickSkill(this.host, scope);
  }

  protected async applyToChat(skill: Skill, opensChat = true): Promise<void> {
    const assistant = await this.editor.use('hvoController');
    if (opensChat) assistant?.openChat();
    assistant?.applySkill(skill);
    display_ActionIndicator(`Skill applied: ${skill.name}`);
  }

  protected async writeDrafts({ prompt, skillType }: DraftWish, signal: AbortSignal): Promise<readonly SkillDraft[]> {
    const { data } = (await qz_main.rtc?.generateLTSkill(prompt, skillType, signal)) ?? {};
    if (!data?.generatedltskill) throw new Error('Failed to generate skill. Please try again.');
    return readDrafts(data.generatedltskill, 'Invalid skill data received. Please try again.');
  }

  get host(): SkillHost {
    const { id, company } = this.editor.projectObj ?? {};
    return {
      project: id && company ? { id, company } : null,
      tabCookie: 'qzSkillsTab',
      iconMark: 'skillicon',
      usualOutput: 'wireframe',
      hasReadSkills: true,
      recentSkills: () => this.recent._recentSkillsResolved,
      writeDrafts: (wish, signal) => this.writeDrafts(wish, signal),
      pickIcon: async (anchor, take) =>
        (await this.editor.use('artworkController'))?.pick(anchor, 'illustrations', (path) => take(artworkURL(path.slice(1))), emoji),
      saveFolder: isInApplication ? saveSkillFolder : _downloadSkillAsZip,
      deleted: (id) => this.recent.removeFromRecentSkills(id),
      applied: (skill) => this.recent.addToRecentSkills(skill),
    };
  }
}

/** Reads drafts of skills from a JSON text. Rejects with `problem` where it holds none. */
export function readDrafts(json: unknown, problem: string): SkillDraft[] {
  try {
    const drafts = [JSON.parse(String(json))].flat().filter(isRecord) as SkillDraft[];
    // One of our own pictures comes as its path.
    if (drafts.length > 0) return drafts.map((draft) => ({ ...draft, titleIcon: draft.titleIcon?.replace(/^\/(?=\w)/, artworkURL('')) }));
  } catch {
    // An answer that cannot be read is none for the user.
  }
  throw new Error(problem);
}

const emoji = '/illustrations/emoji/';

declare global {
  interface QZ_Main {
    aiManagerController?: SkillsController;
  }
}
