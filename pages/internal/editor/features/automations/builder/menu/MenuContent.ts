import type { IconName } from '#common/icons.ts';
import type { ContentType } from '#contract/automations/catalogue.ts';

/** An app, Quazel itself, the look of a type, or an icon. */
export type MenuPicture = { readonly app: string } | { readonly type: ContentType } | { readonly icon: IconName } | 'quazel';

export interface MenuRow {
  readonly label: string;
  /** A second line. */
  readonly sub?: string;
  readonly picture: MenuPicture;
  readonly isSelected?: boolean;
  readonly isDisabled?: boolean;
  /** A remark on the right. */
  readonly note?: string | undefined;
  /** The user is signed in to the app. */
  readonly isConnected?: boolean | undefined;
  /** The row opens a further pane. */
  readonly isDeeper?: boolean;
  /** How it is read and made, and what that costs. */
  readonly flow?: { readonly steps: readonly { readonly label: string; readonly isAI: boolean }[]; readonly cost: string };
  choose(): void;
}

export interface MenuGroup {
  readonly heading?: string;
  readonly help?: string;
  readonly rows: readonly MenuRow[];
}

export interface MenuContent {
  readonly title: string;
  readonly picture?: MenuPicture;
  /** The placeholder of the search field; without it there is none. */
  readonly placeholder?: string;
  readonly groups: readonly MenuGroup[];
  readonly isLoading?: boolean;
  /** Why there are no rows. */
  readonly problem?: string | undefined;
  readonly form?: 'ask' | 'describe' | 'schedule' | 'action' | 'space';
  readonly offersNotices?: boolean;
  /** The menu lists apps, and there are more elsewhere. */
  readonly hasMoreApps?: boolean;
}

/** Leaves out the groups of a menu that have no rows. */
export const groupsWithRows = (...groups: readonly MenuGroup[]): MenuGroup[] => groups.filter(({ rows }) => rows.length > 0);
