import './base.css';

export { AgentMark, AgentPill, agentColorVariable } from './AgentMark';
export {
  AutopilotGoalBadge,
  type AutopilotGoalBadgeProps,
  PARTICIPANT_STATE_KEY,
} from './AutopilotGoalBadge';
export { Button, type ButtonLook, type ButtonProps, IconButton, type IconButtonProps } from './Button';
export { Card, CardPart } from './Card';
export { Chip } from './Chip';
export { CopyButton, useCopy } from './CopyButton';
export { classNames } from './classNames';
export { Dialog, type DialogProps } from './Dialog';
export { Disclosure } from './Disclosure';
export { installDialogLightDismiss, isEventInsideTopLayerGuide } from './dialogLightDismiss';
export { EmptyNote, EmptyStage } from './Empty';
export { Excerpt } from './Excerpt';
export { Choice, Field, SearchField, TextArea, TextField } from './Field';
export { goalColorVariables } from './goalColors';
export {
  focusTargetElement,
  getFocusableElements,
  isControlFocusable,
  isDisabled,
  isElementVisibleForInspection,
} from './liveControls/facts';
export { clampText } from './liveControls/labels';
export { describeControl, LiveControls } from './liveControls/liveControls';
export { visibleBoxOf } from './liveControls/visibleBox';
export { Menu, MenuButton, MenuDivider, MenuHeading, MenuItem } from './Menu';
export { Message, type MessageTone, Toast } from './Message';
export { NumberField } from './NumberField';
export { Popover } from './Popover';
export { ProgressBar, Skeleton, Working } from './Progress';
export { moveFocus } from './rovingFocus';
export { type Segment, SegmentedSwitch } from './SegmentedSwitch';
export { type GlyphStatus, Spinner, StatusGlyph } from './StatusGlyph';
export { STATUS_META, STATUS_NEEDS_USER, type Tone } from './statusMeta';
export { type Tab, Tabs } from './Tabs';
export { Count, KeyLabel, Tag } from './Tag';
export { TerminalStatus } from './TerminalStatus';
export { Radio, Switch, TickBox } from './Toggle';
export { TooltipLayer } from './TooltipLayer';
export { tooltip } from './tooltip';
export { useOutsidePress } from './useOutsidePress';
export { useWhenGone } from './useWhenGone';
