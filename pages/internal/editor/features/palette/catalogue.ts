import type { Family } from '../../components/base/family.ts';

const families = Object.values(import.meta.glob<Family>('../../{components/*,powerups}/catalogue.ts', { eager: true, import: 'default' }));
const groups = families.sort((one, other) => one.order - other.order).flatMap(({ groups }) => Object.entries(groups));

/** Every kind that the families offer, by the group that it stands in. */
export const catalogue: Family['groups'] = Object.fromEntries(
  groups.map(([name]) => [name, groups.flatMap(([other, items]) => (other === name ? items : []))]),
);
