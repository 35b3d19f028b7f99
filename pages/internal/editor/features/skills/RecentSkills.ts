import type { RecentSkill } from '../../../subjects/skills/SkillHost.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { parseMarkup, writeAttributes } from '../../model/saved/markup.ts';

export const recentSection = 'recent-skills';

const _RECENT_SKILLS_MAX = 12;

const fields = ['id', 'name', 'description', 'skillType', 'titleIcon'] as const;

/** The skills that were last used in a project, the latest first. They lie in a section of its XML, so co-editors have them too. */
export class RecentSkills {
  constructor(private readonly editor: EditorController) {}

  get _recentSkillsResolved(): RecentSkill[] {
    const xml = this.editor.projectSections.get(recentSection) ?? '';
    return Array.from(parseMarkup(xml).querySelectorAll('skill'), (element) => {
      const skill = Object.fromEntries(fields.map((name) => [name, element.getAttribute(name.toLowerCase()) ?? '']));
      return { ...skill, skillType: skill.skillType === 'read' ? 'read' : 'write' } as RecentSkill;
    });
  }

  addToRecentSkills(skill: RecentSkill): void {
    if (skill.id) this.write([skill, ...this.without(skill.id)].slice(0, _RECENT_SKILLS_MAX));
  }

  removeFromRecentSkills(id: string): void {
    const left = this.without(id);
    if (left.length < this._recentSkillsResolved.length) this.write(left);
  }

  private without(id: string): RecentSkill[] {
    return this._recentSkillsResolved.filter((skill) => skill.id !== id);
  }

  private write(skills: readonly RecentSkill[]): void {
    const element = (skill: RecentSkill) =>
      `<skill${writeAttributes(Object.fromEntries(fields.map((name) => [name.toLowerCase(), skill[name]])))}></skill>`;
    this.editor.changeSection(recentSection, `<${recentSection}>${skills.map(element).join('')}</${recentSection}>`);
  }
}
