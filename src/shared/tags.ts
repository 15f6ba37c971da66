/** Notes hold their tags without "#", which only shows that something is a tag: "#garden" and "garden" are the same. */
export const bareTag = (tag: string): string => tag.trim().replace(/^#+/, '');
