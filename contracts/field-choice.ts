/** Fields by name, each whole or with a choice of its own. That of a list holds for each of its entries. */
export interface FieldChoice {
  readonly [name: string]: true | FieldChoice;
}

/** The value with the chosen fields only. What has no fields stays as it is. */
export function narrowed<Value>(value: Value, choice: true | FieldChoice): Value {
  if (typeof choice !== 'object' || typeof value !== 'object' || !choice || !value) return value;
  if (Array.isArray(value)) return value.map((entry: unknown) => narrowed(entry, choice)) as Value;
  const kept: Partial<Value> = {};
  for (const name in value) if (Object.hasOwn(choice, name)) kept[name] = narrowed(value[name], choice[name]!);
  return kept as Value;
}
