/** The members of an element. In a form, `element.children` would be its field of this name. */
export function membersOf<Place extends Node>(place: Place): Place {
  return new Proxy(place, {
    get(target, name) {
      const member = Reflect.get(Object.getPrototypeOf(target), name, target);
      return typeof member === 'function' ? member.bind(target) : member;
    },
  });
}

/** The document: a form or picture with a name would hide its members in the same way. */
export const page = membersOf(document);

/** The element and at most so many around it, the nearest first. */
export function outwardFrom(element: Element, most: number): Element[] {
  const { parentElement } = membersOf(element);
  return [element, ...(parentElement && most > 0 ? outwardFrom(parentElement, most - 1) : [])];
}
