/** What stands in the field of an event. */
export const valueIn = ({ currentTarget }: Event): string => (currentTarget as HTMLInputElement).value;
