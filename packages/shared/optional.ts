/** Fields that may be left out. Given as undefined they count as left out, the way parsed input holds them. */
export type Optional<Fields> = { [Name in keyof Fields]?: Fields[Name] | undefined };
