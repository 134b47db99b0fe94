/*
 * Reads component names and source positions from the objects that React attaches to the elements
 * of a page. The search begins at the element, moves outward to the nearest one that has such an
 * object, and from there follows the parent links. Each step adds to one shared record, so an
 * error on the way keeps what was gathered before it. A page without React gets the empty record.
 */
import type { SourceAnchor } from '../../../shared/inspectorMessages';
import { outwardFrom } from './members';

/** What React's development build keeps beside an element. */
interface Fiber {
  type?: string | Component | null;
  return?: Fiber | null;
  _debugSource?: { fileName?: string; lineNumber?: number; columnNumber?: number } | null;
}

interface Component {
  displayName?: string;
  name?: string;
  render?: Component;
  type?: Component;
}

interface FrameworkFacts {
  file: string;
  line: number | null;
  chain: string[];
  anchors: SourceAnchor[];
}

/** The components around an element, and where the nearest of them is written. */
export function frameworkFacts(element: Element): FrameworkFacts {
  const facts: FrameworkFacts = { file: '', line: null, chain: [], anchors: [] };
  try {
    let fiber = nearestFiber(element);
    // The limit of 60 also ends the walk should the links ever form a circle.
    for (let seen = 0; fiber && seen < 60; seen++, fiber = fiber.return) note(fiber, facts);
  } catch {
    // The layout is the framework's own and may change: what is known so far stays.
  }
  return facts;
}

function nearestFiber(element: Element): Fiber | null | undefined {
  for (const at of outwardFrom(element, 5)) {
    const key = Object.keys(at).find((name) => /^__react(Fiber|InternalInstance)\$/.test(name));
    if (key) return Reflect.get(at, key);
  }
  return undefined;
}

function note({ type, _debugSource: source }: Fiber, facts: FrameworkFacts): void {
  const name = type && typeof type !== 'string' ? componentName(type) : '';
  if (source?.fileName && !facts.file) {
    facts.file = source.fileName;
    facts.line = source.lineNumber || null;
  }
  // Anchors are lines of the one file found first; places in other files are passed over.
  if (source?.lineNumber && source.fileName === facts.file && facts.anchors.length < 8) {
    const tag = typeof type === 'string' ? type : name;
    facts.anchors.push({ line: source.lineNumber, column: source.columnNumber ?? 0, name: tag });
  }
  // Plain tags have no component name. Equal neighbours count once: Row, Row, List becomes Row,
  // List.
  if (name && facts.chain.length < 5 && facts.chain.at(-1) !== name) facts.chain.push(name);
}

/**
 * Wrapped components are objects: forwardRef keeps the inner one under render, memo under type.
 */
function componentName(type: Component): string {
  const nameOf = (component?: Component) => component?.displayName || component?.name || '';
  return typeof type === 'function'
    ? nameOf(type)
    : type.displayName || nameOf(type.render) || nameOf(type.type);
}
