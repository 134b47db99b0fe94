/** The page's address, and what removes it again. */
export function buildGalleryPage(entry: string): Promise<{ url: string; remove: () => void }>;
