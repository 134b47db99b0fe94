/**
 * Lets TypeScript accept imports of stylesheets; whatever they export is typed any.
 */
declare module '*.css';
