/** The table's keys, in its order. */
export function namesIn<Name extends string>(
  table: Readonly<Partial<Record<Name, unknown>>>,
): Name[] {
  const names: Name[] = [];
  for (const name in table) names.push(name);
  return names;
}
