/*
 * Leads to a place for the result through up to four panes, chosen by the pane in the menu's
 * state. The first finishes with a target or goes on to the boards. A board ends the choice or,
 * with isComponent, leads to its components, and a component may lead to the question of how it
 * changes. The state carries isComponent and then the board from pane to pane, while the last pane
 * works on the place already written into the automation.
 */
import { setPlace, setType } from '#contract/automations/choices.ts';
import { modeOf } from '#contract/automations/modes.ts';
import { placeFits, targetsFor } from '#contract/automations/places.ts';
import type { ResultPlace } from '#contract/automations/record.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuRow } from './MenuContent.ts';

const cannot = 'Not in this way';

/** The menu for where the result goes: a new board, one that exists, or a component of it. */
export function placeMenu(menu: PartMenu): MenuContent {
  const { pane } = menu.state;
  if (pane === 'boards') return boardsPane(menu);
  if (pane === 'frames') return framesPane(menu);
  return pane === 'how' ? updatePane(menu) : rootPane(menu);
}

function rootPane(menu: PartMenu): MenuContent {
  const { copy, around } = menu;
  const place = copy.in;
  const found = ({ label }: { readonly label: string }) => menu.finds(label);
  const rows = targetsFor(copy, around.catalogue, around).map(
    ({ label, place, isPrivate, isSelected, isOpen }): MenuRow => ({
      label,
      isSelected,
      isDisabled: !isOpen,
      note: isOpen ? (isPrivate ? 'Only you' : undefined) : cannot,
      picture: { icon: place.mode === 'new' ? (isPrivate ? 'lock' : 'folder') : place.mode === 'board' ? 'plus' : 'bolt' },
      choose: () => menu.finish(setPlace(copy, place, around.catalogue)),
    }),
  );
  // Tells new boards by their position, so targetsFor has to put them first. With three targets,
  // rows 0 to 2 are new boards and row 3 starts the other group. The search must come after this
  // test, as filtering earlier would shift the indexes.
  const isNew = (_: MenuRow, index: number) => index < around.targets.length;
  const deeper = (label: string, sub: string, mode: ResultPlace['mode'], isComponent: boolean): MenuRow => {
    const isOpen = placeFits(copy, { mode }, around.catalogue);
    // A place on the very board that around holds does not mark "Another board" as selected.
    const isSelected = place?.mode === mode && !(mode === 'board' && place.boardId === around.board?.id);
    const more = { isSelected, isDisabled: !isOpen, note: isOpen ? undefined : cannot, isDeeper: true };
    return { label, sub, picture: { icon: isComponent ? 'frame' : 'layout' }, ...more, choose: () => menu.go('boards', { isComponent }) };
  };
  return {
    title: 'Where it goes',
    placeholder: 'Search places',
    offersNotices: true,
    groups: groupsWithRows(
      { heading: 'A new board each time, in', rows: rows.filter(isNew).filter(found) },
      {
        heading: 'A board that is there',
        rows: [
          ...rows.filter((row, index) => !isNew(row, index)),
          deeper('Another board', place?.mode === 'board' ? (place.title ?? '') : 'Adds to it each time', 'board', false),
          deeper('One component of a board', 'Keeps it up to date', 'item', true),
        ].filter(found),
      },
    ),
  };
}

function boardsPane(menu: PartMenu): MenuContent {
  const { copy, around, state } = menu;
  const { search, isComponent, space } = state;
  const q = search.trim();
  // The trimmed search is both the key and the question. The space is not part of it: it only
  // narrows the rows that have come back, so changing it asks for nothing new.
  const { value = [], error, isLoading } = around.lists.boards.get(q, async () => (await around.call('boards', { q })).boards, q !== '');
  const rows = value
    .filter((board) => !space || board.space === space)
    .map(({ id, title, space }): MenuRow => {
      // For a component nothing is written yet. The board waits in the state until one of its
      // components is chosen.
      const choose = () => {
        if (isComponent) return menu.go('frames', { board: { id, title } });
        menu.finish(setPlace(copy, { mode: 'board', boardId: id, title }, around.catalogue));
      };
      const isSelected = copy.in?.boardId === id;
      return { label: title, sub: space, picture: { icon: 'layout' }, isSelected, isDeeper: isComponent, choose };
    });
  const title = isComponent ? 'On which board?' : 'Which board?';
  return { title, placeholder: 'Search boards', form: 'space', groups: groupsWithRows({ rows }), isLoading, problem: error };
}

/** The spaces of the boards that are listed. */
export const spacesOf = ({ around, state }: PartMenu): string[] => {
  // Trims the search just as boardsPane does, or it would look under another key. It reads the
  // list before the space filter, so choosing one space does not remove the others. Until the list
  // is there the result is empty.
  const boards = around.lists.boards.peek(state.search.trim()) ?? [];
  return [...new Set(boards.map(({ space }) => space).filter(Boolean))];
};

function framesPane(menu: PartMenu): MenuContent {
  const { copy, around, state } = menu;
  const { id: boardId = '', title = '' } = state.board ?? {};
  const ask = async () => (await around.call('frames', { boardId })).frames;
  // Components are kept by board alone; the search is applied to them below, on the title and the
  // label of the type.
  const { value = [], error, isLoading } = around.lists.frames.get(boardId, ask);
  const rows = value.flatMap((frame): MenuRow | [] => {
    const type = around.catalogue.types.find(({ id }) => id === frame.type);
    if (!type || !menu.finds(`${frame.title} ${type.label}`)) return [];
    // Keeps how from the present place, so moving to another component does not lose the choice
    // between adding and replacing.
    const place: ResultPlace = { mode: 'item', boardId, itemId: frame.id, title, itemTitle: frame.title, how: copy.in?.how ?? '' };
    // The component brings its type.
    const typed = copy.make.type === type.id ? copy : setType(copy, type.id, around.catalogue);
    // Tested with the component's type already set, since type and place change together. Testing
    // copy would judge the place by the type that is about to go.
    const isOpen = placeFits(typed, place, around.catalogue);
    const choose = () => {
      const next = setPlace(typed, place, around.catalogue);
      // In these two modes AI does not write, so the question of how it changes is left out and
      // the place is set to add.
      if (modeOf(next) === 'copy' || modeOf(next) === 'pick')
        return menu.finish(setPlace(next, { ...place, how: 'add' }, around.catalogue));
      // The change has to come before the move, because the next pane reads the place and its
      // title from the automation.
      menu.builder.change(next);
      menu.go('how');
    };
    const isSelected = copy.in?.mode === 'item' && copy.in.itemId === frame.id;
    return {
      label: frame.title,
      sub: type.label,
      picture: { type },
      isSelected,
      isDisabled: !isOpen,
      note: isOpen ? undefined : cannot,
      choose,
    };
  });
  return {
    title: title || 'Which component?',
    placeholder: 'Search components',
    groups: groupsWithRows({ rows }),
    isLoading,
    problem: error,
  };
}

function updatePane(menu: PartMenu): MenuContent {
  const { copy, around } = menu;
  // Only 'add' means adding. A missing how counts like the empty one and marks "Write it anew" as
  // selected.
  const row = (label: string, sub: string, how: string): MenuRow => ({
    label,
    sub,
    picture: { icon: how ? 'plus' : 'refresh' },
    isSelected: (copy.in?.how === 'add') === (how === 'add'),
    // With no place set, there is nothing to put how into, and the automation is finished
    // unchanged.
    choose: () => menu.finish(copy.in ? setPlace(copy, { ...copy.in, how }, around.catalogue) : copy),
  });
  const rows = [row('Add what is new', 'All that is there stays', 'add'), row('Write it anew', 'Each run replaces what is there', '')];
  return { title: copy.in?.itemTitle || 'How it changes', groups: [{ rows }] };
}
