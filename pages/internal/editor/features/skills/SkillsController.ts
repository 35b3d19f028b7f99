import { artworkURL } from '../../../common/records/asset-addresses.ts';
import { isInApplication } from '../../../common/shell.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import type { Scope, SkillHost } from '../../../subjects/skills/SkillHost.ts';
import { pickSkill } from '../../../subjects/skills/SkillLibrary.ts';
import { _downloadSkillAsZip, saveSkillFolder } from '../../../subjects/skills/save-skill.ts';
import { loadSkill, recentOf, type Skill, skillOf } from '../../../subjects/skills/skill.ts';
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
  async openSkills(): Promise<void> {
    const skill = await this.pick();
    if (skill) await this.applyToChat(skill);
  }

  /** Where the prompts of components take skills. */
  openSkillsForQuickPrompt?(component: QZ_Component): Promise<Skill | undefined>;

  /** For a pack of components that leads to a skill. */
  async applySkillByID(id: string): Promise<void> {
    if (!id) return;
    try {
      const loaded = await loadSkill(id, 'This skill is no longer available');
      const { host } = this;
      host.applied?.(recentOf(loaded));
      await this.applyToChat(skillOf(loaded, host.usualOutput));
    } catch (error) {
      display_ActionIndicator((error as Error).message);
    }
  }

  protected pick(scope?: Scope): Promise<Skill | undefined> {
    return pickSkill(this.host, scope);
  }

  protected async applyToChat(skill: Skill): Promise<void> {
    const assistant = await this.editor.use('hvoController');
    assistant?.openChat();
    assistant?.applySkill(skill);
    display_ActionIndicator(`Skill applied: ${skill.name}`);
  }

  get host(): SkillHost {
    const { id, company } = this.editor.projectObj ?? {};
    return {
      project: id && company ? { id, company } : null,
      tabCookie: 'qzSkillsTab',
      iconMark: 'skillicon',
      usualOutput: 'wireframe',
      hasReadSkills: true,
      recentSkills: this.recent._recentSkillsResolved,
      pickIcon: async (anchor, take) =>
        (await this.editor.use('artworkController'))?.pick(anchor, 'illustrations', (path) => take(artworkURL(path.slice(1))), emoji),
      saveFolder: isInApplication ? saveSkillFolder : _downloadSkillAsZip,
      deleted: (id) => this.recent.removeFromRecentSkills(id),
      applied: (skill) => this.recent.addToRecentSkills(skill),
    };
  }
}

const emoji = '/illustrations/emoji/';

declare global {
  interface QZ_Main {
    aiManagerController?: SkillsController;
  }
}
