import { cutText } from '../cut-text.ts';
import { isRecord } from '../plain-data.ts';

export interface CodeDocument {
  /** Always one. */
  blocks: [{ type: 'codemirror'; content: string }];
  title: string;
}

export const longestCodeTitle = 100;

/** A block that has no document yet has an empty one. */
export function readCode(value: unknown): CodeDocument {
  const { blocks = [{}], title = '' } = isRecord(value) ? value : {};
  const [block] = Array.isArray(blocks) ? blocks : [];
  if (!isRecord(value) || !isRecord(block)) throw new Error('This is no code document');
  return { blocks: [{ type: 'codemirror', content: String(block.content ?? '') }], title: titleOf(String(title)) };
}

const titleOf = (text: string) => cutText(text.trim(), longestCodeTitle) || 'Code';

/** What can be done to it. Whoever writes code does so in an editor, by `setcode`. */
export const codeChanges = {
  setcode({ blocks: [block] }: CodeDocument, { text }: { text: string }): void {
    block.content = text;
  },
  settitle(document: CodeDocument, { title }: { title: string }): void {
    document.title = titleOf(title);
  },
};

/** A language as a component stores it, in one JSON text. */
export interface CodeLanguage {
  readonly id: string;
  readonly name: string;
  /** The ending of its files. */
  readonly ext: string;
}

const known = `bash:Shell:sh c:C:c cpp:C++:cpp csharp:C#:cs clojure:Clojure:clj css:CSS:css dart:Dart:dart diff:Diff:diff
  dockerfile:Dockerfile:dockerfile elixir:Elixir:ex erlang:Erlang:erl go:Go:go groovy:Groovy:groovy haskell:Haskell:hs html:HTML:html java:Java:java
  javascript:JavaScript:js json:JSON:json jsx:JSX:jsx julia:Julia:jl kotlin:Kotlin:kt latex:LaTeX:tex less:LESS:less lua:Lua:lua
  markdown:Markdown:md objective-c:Objective-C:m perl:Perl:pl php:PHP:php plaintext:Plain_text:txt powershell:PowerShell:ps1
  protobuf:ProtoBuf:proto python:Python:py r:R:r ruby:Ruby:rb rust:Rust:rs scala:Scala:scala scss:SCSS:scss sql:SQL:sql swift:Swift:swift
  toml:TOML:toml tsx:TSX:tsx typescript:TypeScript:ts vue:Vue:vue xml:XML:xml yaml:YAML:yaml`;

export const codeLanguages: readonly CodeLanguage[] = known.split(/\s+/).map((line) => {
  const [id = '', name = '', ext = ''] = line.split(':');
  return { id, name: name.replace('_', ' '), ext };
});

const plain = codeLanguages.find(({ id }) => id === 'plaintext') as CodeLanguage;

/** The one that a model or another version calls so, by its id, its name or the ending of its files. */
export function findLanguage(called: unknown): CodeLanguage {
  const name = String(called ?? '')
    .trim()
    .toLowerCase();
  const others: Readonly<Record<string, string>> = { shell: 'bash', 'c++': 'cpp', 'c#': 'csharp', golang: 'go', node: 'javascript' };
  const isIt = (language: CodeLanguage) => [language.id, language.name.toLowerCase(), language.ext].includes(others[name] ?? name);
  return codeLanguages.find(isIt) ?? plain;
}

/** Reads what a component stores. A language of another version keeps its own ending. */
export function readLanguage(stored: string): CodeLanguage {
  try {
    const value: unknown = JSON.parse(stored);
    if (!isRecord(value)) return plain;
    const found = findLanguage(value.id ?? value.name ?? value.ext);
    const own = found === plain ? findLanguage(value.ext) : found;
    return typeof value.ext === 'string' && value.ext ? { ...own, name: String(value.name ?? own.name), ext: value.ext } : own;
  } catch {
    return plain;
  }
}
