/*
 * Parses a feed as XML and builds one HTML string from its RSS items or Atom entries. Titles,
 * dates and summaries are looked up by tag name among direct children, in the order the names are
 * given, and the first text that is not blank wins.
 */
import { DOMParser } from 'linkedom';

/**
 * The ampersand goes first, or the one in the entity for "<" would be escaped again.
 */
const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Makes a web page of a feed: a headline with its link for each article, the date and the summary. */
export function feedToHtml(feed: string): string {
  const { documentElement } = new DOMParser().parseFromString(feed, 'text/xml');
  type Entry = NonNullable<typeof documentElement>;
  const children = (entry: Entry, ...names: string[]) =>
    names.flatMap((name) => [...entry.children].filter(({ tagName }) => tagName === name));
  const text = (entry: Entry, ...names: string[]) =>
    children(entry, ...names)
      .map(({ textContent }) => textContent.trim())
      .find(Boolean) ?? '';
  const linkOf = (entry: Entry) => {
    const links = children(entry, 'link');
    const page = links.find((link) => link.getAttribute('rel') === 'alternate') ?? links[0];
    return page?.getAttribute('href') ?? page?.textContent.trim() ?? '';
  };

  const entries = [...documentElement.querySelectorAll('item, entry')].map((entry) => {
    const link = escape(linkOf(entry)).replaceAll('"', '&quot;');
    // A link that stands in for the title is already escaped, and `asHtml` leaves text with
    // entities alone, so its ampersands are not escaped twice.
    const title = text(entry, 'title') || link;
    const date = text(entry, 'pubDate', 'published', 'updated', 'dc:date');
    const summary = text(entry, 'description', 'summary', 'content', 'content:encoded');
    return `<h2><a href="${link}">${asHtml(title)}</a></h2><p>${escape(date)}</p><div>${summary}</div>`;
  });
  // RSS keeps the title of the feed within the channel, Atom in the root element.
  const channel = documentElement.querySelector('channel') ?? documentElement;
  return `<html><head><title>${asHtml(text(channel, 'title'))}</title></head><body><main>${entries.join('\n')}</main></body></html>`;
}

/** Titles may be written as text or as HTML. */
const asHtml = (title: string) => (/&\w+;|&#\d+;/.test(title) ? title : escape(title));
