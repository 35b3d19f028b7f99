import { expect, test, vi } from 'vitest';
import type { PersonaRow, PersonaShelf } from '#contract/personas.ts';
import { rankIdea, scoreIdea, tokenizeIdea } from './matching.ts';
import { PersonaForm } from './PersonaForm.ts';
import { type ShelfPage, Shelves } from './Shelves.ts';

const persona = (fields: Partial<PersonaRow>): PersonaRow => ({
  id: fields.name ?? '',
  name: '',
  description: '',
  category: 'general',
  builderRole: '',
  systemPrompt: '',
  iconUrl: '',
  iconStyleGuide: '',
  starterQuestions: [],
  matchKeywords: '',
  usageCount: 0,
  canEdit: false,
  ...fields,
});

test.each([
  ['i want to build games', ['game']],
  ['Games for kids', ['game', 'kid']],
  ['ideas', ['idea']],
  ['concept builder, a b', []],
  ['class bus Bus café', ['clas', 'bus', 'caf']],
])('of "%s" these words can find somebody: %j', (idea, words) => expect(tokenizeIdea(idea)).toEqual(words));

test('a persona is found by all that is said of it, also inside of words', () => {
  const all = persona({ name: 'Art', builderRole: 'art', matchKeywords: 'party', description: 'art', starterQuestions: ['Who?', 'Art?'] });
  expect(scoreIdea(all, ['art'], 'arts')).toBe(18);
  expect(scoreIdea(persona({ category: 'game' }), ['game'], 'game')).toBe(3);
});

test('the best come first, of equals those that are used more; a good first one is the best match', () => {
  const pool = [
    persona({ name: 'Anna', description: 'game' }),
    persona({ name: 'Bea', description: 'game', usageCount: 3 }),
    persona({ name: 'Cleo' }),
  ];
  const rank = (rows: readonly PersonaRow[]) => {
    const { personas, best } = rankIdea(rows, 'a game', () => '');
    return [personas.map(({ name }) => name), best?.name];
  };
  expect(rank(pool)).toEqual([['Bea', 'Anna'], undefined]);
  expect(rank([...pool, persona({ name: 'Gamer' })])).toEqual([['Gamer', 'Bea', 'Anna'], 'Gamer']);
});

test('matches show on the shelf that they are from, whenever they arrive, and each shelf is asked once', async () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const waiting = new Map<PersonaShelf, (rows: PersonaRow[]) => void>();
  const list = ({ shelf, isForMatching }: ShelfPage) => {
    asked.push(`${shelf} ${isForMatching}`);
    return new Promise<PersonaRow[]>((resolve) => waiting.set(shelf, resolve));
  };
  const shelves = new Shelves(() => {}, { list, categoryText: String, categoryTitle: String });
  const names = () => shelves.items.map(({ name }) => name);
  shelves.search('game');
  await vi.advanceTimersByTimeAsync(250);
  shelves.turnTo('team');
  waiting.get('public')?.([persona({ name: 'Public game' })]);
  await vi.advanceTimersByTimeAsync(0);
  expect([names(), shelves.isLoading]).toEqual([[], true]);
  waiting.get('team')?.([persona({ name: 'Team game' })]);
  await vi.advanceTimersByTimeAsync(0);
  expect([names(), shelves.best?.name]).toEqual([['Team game'], 'Team game']);
  shelves.turnTo('public');
  await vi.advanceTimersByTimeAsync(0);
  expect([names(), shelves.best?.name]).toEqual([['Public game'], 'Public game']);
  shelves.search('game ');
  await vi.advanceTimersByTimeAsync(250);
  expect(asked).toEqual(['public true', 'team true']);
  shelves.begin();
  shelves.search('game');
  await vi.advanceTimersByTimeAsync(250);
  expect(asked).toEqual(['public true', 'team true', 'public true']);
  vi.useRealTimers();
});

test('two who change one persona at once both find their words in it', () => {
  const row = persona({ name: 'Mila', description: 'Bees', starterQuestions: ['Which hive?'] });
  const form = new PersonaForm(row, row, String, async () => '');
  form.values.name = 'Mia';
  form.follow({ ...row, name: 'Milla', description: 'Bees and honey' });
  expect(form.draft).toMatchObject({ name: 'Mia', description: 'Bees and honey', starterQuestions: ['Which hive?'] });
  form.values.description = 'Honey';
  form.follow({ ...row, name: 'Milla', description: 'Bees and wax' });
  expect([form.draft.name, form.draft.description, form.isChanged]).toEqual(['Mia', 'Honey', true]);
});
