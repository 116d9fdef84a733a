/** Sets these names on the global object, but none that the host page has: as a variable, or as an element's id. */
export function offerGlobals(values: Partial<typeof globalThis>): void {
  for (const [name, value] of Object.entries(values))
    if (!(name in globalThis)) Object.assign(globalThis, { [name]: value });
}
