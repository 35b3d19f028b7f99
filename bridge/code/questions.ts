/*
 * Turns a form that an agent requests into questions with plain text answers, and those answers
 * back into the values that the form's schema wants. Each question carries its own `read`, which
 * closes over the options and type of its field, so whoever shows it needs no schema. The options
 * serve both ways: their labels are shown, and the same list maps a chosen label to its value.
 */
import type { CreateElicitationRequest, ElicitationContentValue, ElicitationPropertySchema } from '@agentclientprotocol/sdk';

interface Option {
  readonly label: string;
  readonly description: string;
  readonly value: string;
}

/** A field of the agent's form, as a question for the people on the board. */
export interface FormQuestion {
  readonly field: string;
  readonly header: string;
  readonly question: string;
  readonly multiSelect: boolean;
  readonly options: readonly Option[];
  /** Makes what the agent expects of what was answered. */
  read(answer: string): ElicitationContentValue;
}

/** Nothing where the agent wants something else than answers, such as a visit to a web page. */
export function questionsOf(request: CreateElicitationRequest): FormQuestion[] | undefined {
  if (request.mode !== 'form' || !('requestedSchema' in request)) return undefined;
  const { properties } = request.requestedSchema as { properties?: Record<string, ElicitationPropertySchema> };
  const fields = Object.entries(properties ?? {});
  const asked = new Set<string>();
  return fields.map(([field, schema]) => {
    const given = schema as { type?: string; title?: string | null; description?: string | null };
    // The message stands in for the description only when there is a single field, since with
    // several it would not tell them apart. Empty texts are skipped too, down to the field's key.
    const wanted = (fields.length === 1 && request.message) || given.description || given.title || field;
    // Answers are kept by the text of their question.
    const question = asked.has(wanted) ? `${wanted} (${field})` : wanted;
    asked.add(question);
    const options = optionsOf(schema);
    // An answer that matches no label, such as free text, passes through as it is.
    const valueFor = (label: string) => options.find((option) => option.label === label)?.value ?? label;
    const multiSelect = given.type === 'array';
    return {
      field,
      question,
      options,
      multiSelect,
      header: given.title ?? '',
      read(answer) {
        if (multiSelect) return picked(answer, options).map(valueFor);
        if (given.type === 'boolean') return answer === 'Yes';
        if (given.type === 'number' || given.type === 'integer') return Number(answer);
        return valueFor(answer);
      },
    };
  });
}

/** Labels are joined by commas, and may hold some themselves. */
function picked(answer: string, options: readonly Option[]): string[] {
  const labels: string[] = [];
  let rest = answer;
  while (rest) {
    // With the options "Red" and "Red, dark", the answer "Red, dark, Blue" matches both at first.
    // The longest wins, so "Red, dark" is taken and "Blue" remains.
    const known = options.map(({ label }) => label).filter((label) => rest === label || rest.startsWith(`${label}, `));
    // Unknown text reaches up to the next comma. Each round shortens the rest, even for an empty
    // label, because the separator goes then.
    const label = known.toSorted((one, other) => other.length - one.length)[0] ?? rest.split(', ')[0] ?? rest;
    labels.push(label);
    rest = rest.slice(label.length).replace(/^, /, '');
  }
  return labels;
}

function optionsOf(schema: ElicitationPropertySchema): Option[] {
  type Titled = { const: string; title: string; description?: string | null };
  const given = schema as {
    type?: string;
    enum?: string[] | null;
    oneOf?: Titled[] | null;
    items?: { enum?: string[]; anyOf?: Titled[] };
  };
  if (given.type === 'boolean') return ['Yes', 'No'].map((label) => ({ label, value: label, description: '' }));
  // A field for several choices holds its options under `items`, one for a single choice holds
  // them directly.
  const titled = given.oneOf ?? given.items?.anyOf;
  if (titled)
    return titled.map(({ const: value, title, description }) => ({ label: title || value, value, description: description ?? '' }));
  return (given.enum ?? given.items?.enum ?? []).map((value) => ({ label: value, value, description: '' }));
}
