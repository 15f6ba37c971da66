/** Matches code within a text, to pass it over: there the signs of Markdown mean themselves. It holds two groups. */
export const CODE = String.raw`(\x60{3,})[^]*?(?:\1|$)|(\x60{1,2})(?!\x60)[^]*?\2`;
