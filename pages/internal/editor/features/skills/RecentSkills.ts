import type { RecentSkill } from '#subjects/skills/SkillHost.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { parseMarkup, writeAttributes } from '../../model/saved/markup.ts';

const _RECENT_SKILLS_MAX = 12;

const fields = ['id', 'name', 'description', 'skillType', 'titleIcon'] as const;

const sectionOf = (id: string) => `recent-skill-${id.toLowerCase()}`;

/**
 * The skills that were last used in a project. Each is a section of its XML, with when that was: co-editors have them too, and those that
 * two people use at the same moment are both there.
 */
export class RecentSkills {
  constructor(private readonly editor: EditorController) {}

  /** The latest first. */
  get _recentSkillsResolved(): RecentSkill[] {
    return this.all.slice(0, _RECENT_SKILLS_MAX).map(({ skill }) => skill);
  }

  addToRecentSkills(skill: RecentSkill): void {
    if (!skill.id) return;
    const name = sectionOf(skill.id);
    // The clock of a co-editor may be ahead.
    const used = Math.max(Date.now(), 1 + (this.all[0]?.used ?? 0));
    const attributes = writeAttributes({ ...Object.fromEntries(fields.map((field) => [field.toLowerCase(), skill[field]])), used });
    this.editor.changeSection(name, `<${name}${attributes}></${name}>`);
    for (const old of this.all.slice(_RECENT_SKILLS_MAX)) this.removeFromRecentSkills(old.skill.id);
  }

  removeFromRecentSkills(id: string): void {
    this.editor.changeSection(sectionOf(id), '');
  }

  private get all(): { readonly skill: RecentSkill; readonly used: number }[] {
    const sections = [...this.editor.projectSections].filter(([name]) => name.startsWith(sectionOf('')));
    return sections
      .flatMap(([, xml]) => {
        const element = parseMarkup(xml).firstElementChild;
        if (!element) return [];
        const skill = Object.fromEntries(fields.map((field) => [field, element.getAttribute(field.toLowerCase()) ?? '']));
        const skillType = skill.skillType === 'read' ? 'read' : 'write';
        return { skill: { ...skill, skillType } as RecentSkill, used: Number(element.getAttribute('used')) || 0 };
      })
      .sort((one, other) => other.used - one.used);
  }
}
