/** What a page, or a part of one, can be turned into. */
export interface CodeType {
  /** Files name it. */
  readonly id: string;
  readonly name: string;
  /** The ending of its files. */
  readonly format: string;
  /** The code is a web page that can be shown. */
  readonly preview?: boolean;
  /** The newest is "Latest". */
  readonly versions?: readonly string[];
  /** What a page loads its styles by. */
  readonly head?: string;
  /** What its code is written in, and with. */
  readonly language: string;
}

const npm = 'https://cdn.jsdelivr.net/npm';

export const convertTypes: readonly CodeType[] = [
  {
    id: 'ct_tailwind',
    name: 'Tailwind CSS',
    format: 'html',
    preview: true,
    language: 'HTML with the utility classes of Tailwind CSS',
    head: `<script src="${npm}/@tailwindcss/browser@4"></script>`,
  },
  {
    id: 'ct_bootstrap',
    name: 'Bootstrap',
    format: 'html',
    preview: true,
    language: 'HTML with the classes of Bootstrap 5',
    head: `<link rel="stylesheet" href="${npm}/bootstrap@5.3.9/dist/css/bootstrap.min.css">`,
  },
  {
    id: 'ct_bulma',
    name: 'Bulma',
    format: 'html',
    preview: true,
    language: 'HTML with the classes of Bulma',
    head: `<link rel="stylesheet" href="${npm}/bulma@1.0.4/css/bulma.min.css">`,
  },
  { id: 'ct_react', name: 'React', format: 'jsx', versions: ['Latest', '18', '17'], language: 'JSX: one React function component' },
  { id: 'ct_ios_sdk', name: 'iOS', format: 'swift', versions: ['Latest', '17', '16'], language: 'Swift with SwiftUI, for an iPhone' },
  { id: 'ct_ipados_sdk', name: 'iPadOS', format: 'swift', versions: ['Latest', '17', '16'], language: 'Swift with SwiftUI, for an iPad' },
  { id: 'ct_macos_sdk', name: 'macOS', format: 'swift', versions: ['Latest', '14', '13'], language: 'Swift with SwiftUI, for a Mac' },
  { id: 'ct_android_sdk', name: 'Android', format: 'kotlin', language: 'Kotlin with Jetpack Compose' },
  { id: 'ct_flutter_sdk', name: 'Flutter', format: 'dart', versions: ['Latest', '2'], language: 'Dart with the widgets of Flutter' },
  { id: 'ct_windows_sdk', name: 'Windows', format: 'cs', language: 'C# with WinUI 3, without XAML' },
];

const [tailwind] = convertTypes as [CodeType];

/** A file that names none, or one of another version, counts as the first. */
export const codeTypeOf = (id: unknown): CodeType => convertTypes.find((type) => type.id === id) ?? tailwind;

const byCategory: readonly (readonly [words: RegExp, id: string])[] = [
  [/bulma/, 'ct_bulma'],
  [/bootstrap/, 'ct_bootstrap'],
  [/iphone|ios/, 'ct_ios_sdk'],
  [/android/, 'ct_android_sdk'],
  [/flutter/, 'ct_flutter_sdk'],
  [/macos/, 'ct_macos_sdk'],
  [/windows/, 'ct_windows_sdk'],
  [/ipad/, 'ct_ipados_sdk'],
];

/** What somebody who works with the components of this category most likely wants. The last word that fits decides. */
export const codeTypeFor = (category = ''): CodeType =>
  codeTypeOf(byCategory.findLast(([words]) => words.test(category.toLowerCase()))?.[1]);
