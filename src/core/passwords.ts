/** The fewest characters that the password of a login may have. */
export const SHORTEST_PASSWORD = 6;
