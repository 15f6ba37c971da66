/**
 * A feed lists the newest articles of a site: RSS, or Atom. Stands apart from what reads one, whose library would hold up the
 * start of the program.
 */
export const isFeed = (text: string): boolean => /<(?:rss|feed|rdf:RDF)[\s>]/.test(text.slice(0, 1000));
