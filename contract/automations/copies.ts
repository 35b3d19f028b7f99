import { newMonthlyCap } from './limits.ts';
import { defaultIn, type TargetSpace } from './places.ts';
import type { Automation } from './record.ts';
import type { Template } from './templates.ts';

/** A new automation as a template has it. What belongs to its author, the user picks. */
export function copyOfTemplate(template: Template, targets: readonly TargetSpace[]): Automation {
  const { id, when, sourceApp, make, then } = template;
  return {
    templateId: id,
    name: '',
    when: structuredClone(when),
    make: structuredClone(make),
    in: defaultIn(targets, template),
    sourceApp: when.kind === 'app' ? when.app : sourceApp,
    then: then && { config: {}, auto: false, ...then },
    monthlyCap: newMonthlyCap,
  };
}
