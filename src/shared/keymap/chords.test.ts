/*
 * Checks the keymap functions that hold no state, mostly with tables of input and expected result
 * for macOS and for other platforms. The first group takes binding texts through parsing, display
 * and menu accelerators, the second turns key events into strokes, and the third lays overrides
 * over the default commands and looks for conflicts. Strokes are compared by their canonical text.
 */
import { describe, expect, it } from 'vitest';
import { keybindingToAccelerator } from './accelerators';
import { matchChordSequence, resolveKeybindings } from './bindings';
import { detectDuplicateKeybindings } from './conflicts';
import { formatKeybinding, withShortcut } from './display';
import { type KeyPress, keyboardEventToStroke } from './keyEvents';
import { chordToString, parseKeybinding, strokeToString } from './strokes';

/**
 * A text that is no binding gives the empty string, which is how the tables below mark it.
 */
const canonical = (text: string, isMac = false) => chordToString(parseKeybinding(text, isMac) ?? []);

describe('binding texts', () => {
  // A third column stands only where macOS differs, which here is wherever "mod" occurs.
  // Separators double as keys: the comma in "ctrl+k ," only separates, while in "mod+," it is the
  // key. With Shift a character is traced to its base key, so "shift+!" becomes "shift+1".
  it.each([
    ['mod+k mod+s', 'ctrl+k ctrl+s', 'meta+k meta+s'],
    ['ctrl-x, ctrl-l', 'ctrl+x ctrl+l'],
    ['ctrl+k ,', 'ctrl+k'],
    ['mod+,', 'ctrl+,', 'meta+,'],
    [',', ','],
    ['⌘,', 'meta+,'],
    ['⌘⇧p', 'shift+meta+p'],
    ['⌘+', 'meta++'],
    ['ctrl++', 'ctrl++'],
    ['ctrl+Plus', 'ctrl++'],
    ['ctrl+shift++', 'ctrl+shift+='],
    ['ctrl--', 'ctrl+-'],
    ['-', '-'],
    ['shift+!', 'shift+1'],
    ['shift+|', 'shift+\\'],
    ['Shift+Ctrl+Return', 'ctrl+shift+enter'],
    ['option-ctrl-Del', 'ctrl+alt+delete'],
    ['os+s', 'meta+s'],
    ['ctrl+', ''],
    ['ctrl+shift', ''],
    ['mod', ''],
    ['⌘', ''],
    ['a+b', ''],
    ['ctrl shift a', ''],
    ['  ', ''],
  ])('%s is %s', (text, elsewhere, onMac = elsewhere) => {
    expect([canonical(text), canonical(text, true)]).toEqual([elsewhere, onMac]);
    // Canonical text must parse to itself. Reading the result for other platforms as macOS also
    // shows that a written "ctrl" is not turned into Command there.
    expect(canonical(elsewhere, true)).toBe(elsewhere);
  });

  // Modifiers come out in a fixed order whatever order they were written in. A text that cannot be
  // parsed is shown as it stands, and a blank one as "Unbound".
  it.each([
    ['mod+shift+w', 'Ctrl+Shift+W', '⇧⌘W'],
    ['meta+alt+pgdn f12', 'Alt+Win+PgDn F12', '⌥⌘PgDn F12'],
    ['ctrl+home', 'Ctrl+Home', '⌃Home'],
    ['a+b', 'a+b', 'a+b'],
    [' ', 'Unbound', 'Unbound'],
  ])('%s is shown as %s', (text, elsewhere, onMac) => {
    expect([formatKeybinding(text, false), formatKeybinding(text, true)]).toEqual([elsewhere, onMac]);
  });

  // "$&" would insert the matched text if it were passed to replace as a string, so this row holds
  // the replacement to being literal. With no keys, the mention goes along with its brackets,
  // ASCII or full-width, or with the dot before it.
  it.each([
    ['New (⌘N)', 'Ctrl+$&', 'New (Ctrl+$&)'],
    ['New (⌘N)', '', 'New'],
    ['新增（⌘N）', '', '新增'],
    ['New (Dock · ⌘N)', '', 'New (Dock)'],
  ])('the text %s with the keys "%s" reads %s', (text, shortcut, shown) => {
    expect(withShortcut(text, '⌘N', shortcut)).toBe(shown);
  });

  // "plus" with Shift is canonically "shift+=", so the menu gets "="; without Shift it stays
  // "Plus". A chord of two strokes has no accelerator at all.
  it.each([
    ['mod+shift+w', 'Control+Shift+W', 'Shift+Command+W'],
    ['ctrl+shift+plus', 'Control+Shift+=', 'Control+Shift+='],
    ['ctrl+plus', 'Control+Plus', 'Control+Plus'],
    ['cmd+return', 'Super+Return', 'Command+Return'],
    ['shift+f5', 'Shift+F5', 'Shift+F5'],
    ['ctrl+c', undefined, 'Control+C'],
    ['mod+c', undefined, undefined],
    ['alt+c', 'Alt+C', 'Alt+C'],
    ['shift+a', undefined, undefined],
    ['mod+k mod+s', undefined, undefined],
    ['ctrl+f25', undefined, undefined],
    ['', undefined, undefined],
  ])('%s stands in a menu as %s', (text, elsewhere, onMac) => {
    expect([keybindingToAccelerator(text, false), keybindingToAccelerator(text, true)]).toEqual([
      elsewhere,
      onMac,
    ]);
  });
});

describe('key events', () => {
  // The members in "more" are spread last, so they win over the defaults, in which no modifier is
  // held.
  const press = (key: string, code: string, more: Partial<KeyPress> = {}): KeyPress => ({
    ...{ ctrlKey: false, altKey: false, shiftKey: false, metaKey: false, isComposing: false, keyCode: 0 },
    ...{ key, code, ...more },
  });

  // The physical code decides over the character: Digit1 with Shift is "shift+1" whether the
  // layout types "!" or "§", and Option on macOS may yield "∫" or "Dead" for a letter. Input that
  // is being composed, a dead key without modifiers and a modifier alone give no stroke.
  it.each([
    [press('!', 'Digit1', { shiftKey: true }), false, 'shift+1'],
    [press('§', 'Digit1', { shiftKey: true }), false, 'shift+1'],
    [press('_', 'Minus', { shiftKey: true }), false, 'shift+-'],
    [press('+', 'NumpadAdd'), false, '+'],
    [press(' ', 'Space', { ctrlKey: true }), false, 'ctrl+space'],
    [press('∫', 'KeyB', { altKey: true, metaKey: true }), true, 'alt+meta+b'],
    [press('Dead', 'KeyE', { altKey: true, keyCode: 229 }), true, 'alt+e'],
    [press('Enter', 'Enter', { altKey: true }), true, 'alt+enter'],
    [press('Dead', 'BracketLeft'), false, undefined],
    [press('Process', 'KeyA', { keyCode: 229 }), true, undefined],
    [press('a', 'KeyA', { isComposing: true }), false, undefined],
    [press('Control', 'ControlLeft', { ctrlKey: true }), false, undefined],
  ])('%o on macOS %s is %s', (event, isMac, expected) => {
    const stroke = keyboardEventToStroke(event, isMac);
    expect(stroke && strokeToString(stroke)).toBe(expected);
  });
});

describe('bindings in force', () => {
  const find = (overrides: unknown, id: string) =>
    resolveKeybindings(overrides, false).find(({ command }) => command.id === id);

  // Null unbinds the command instead of restoring its default. Whether a key is custom is judged
  // by the trimmed text, not by its meaning: " mod+b " equals the default, while "Mod+B" counts as
  // custom although both are "ctrl+b".
  it.each([
    ['ctrl+foo+x', { rawKey: 'ctrl+foo+x', normalizedKey: '', invalid: true, isCustom: true }],
    [null, { rawKey: '', normalizedKey: '', invalid: false, isCustom: true }],
    [' mod+b ', { rawKey: 'mod+b', normalizedKey: 'ctrl+b', invalid: false, isCustom: false }],
    ['Mod+B', { rawKey: 'Mod+B', normalizedKey: 'ctrl+b', invalid: false, isCustom: true }],
    [5, { rawKey: '5', normalizedKey: '5', invalid: false, isCustom: true }],
  ])('an override of %o', (override, expected) => {
    const id = 'workbench.action.toggleSidebarVisibility';
    // The id "unknown" has no effect, since resolving walks the default commands and only looks up
    // their ids.
    expect(find({ [id]: override, unknown: 'x' }, id)).toMatchObject(expected);
  });

  it('the defaults have no conflicts; equal keys and hidden chords are told to both sides', () => {
    expect(detectDuplicateKeybindings(resolveKeybindings([], false)).size).toBe(0);
    const bindings = resolveKeybindings({ 'autopilot.toggle': 'ctrl+b', 'agent.copyLastReply': 'ctrl+k' });
    const conflicts = detectDuplicateKeybindings(bindings);
    // Conflicts are told to both sides; this is the sidebar's view, so the other command is the
    // conflicting one and the keys given are the other's.
    expect(conflicts.get('workbench.action.toggleSidebarVisibility')).toEqual([
      {
        kind: 'exact',
        commandId: 'workbench.action.toggleSidebarVisibility',
        conflictingCommandId: 'autopilot.toggle',
        conflictingTitle: 'Toggle Autopilot',
        normalizedKey: 'ctrl+b',
      },
    ]);
    // Five other defaults still begin with this stroke: those ending in S, L, H, A and G. The one
    // ending in P is gone because autopilot.toggle was moved above.
    expect(conflicts.get('agent.copyLastReply')).toHaveLength(5);
    expect(conflicts.get('agent.handoverLastReply')).toMatchObject([
      { kind: 'prefix', conflictingCommandId: 'agent.copyLastReply', normalizedKey: 'ctrl+k' },
    ]);
    const pressed = parseKeybinding('ctrl+k', false) ?? [];
    // A whole binding wins over the start of a longer one, so the stroke runs at once and the five
    // chords cannot be reached.
    expect(matchChordSequence(pressed, bindings)).toMatchObject({
      binding: { command: { id: 'agent.copyLastReply' } },
    });
  });
});
