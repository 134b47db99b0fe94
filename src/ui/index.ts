import './base.css';

export { Card, CardPart } from './blocks/Card';
export { Disclosure } from './blocks/Disclosure';
export { EmptyNote, EmptyStage } from './blocks/Empty';
export { Excerpt } from './blocks/Excerpt';
export { Message, type MessageTone, Toast } from './blocks/Message';
export { Part, Parts } from './blocks/Part';
export { classNames } from './classNames';
export {
  Button,
  type ButtonLook,
  type ButtonProps,
  IconButton,
  type IconButtonProps,
} from './controls/Button';
export { CopyButton, useCopy } from './controls/CopyButton';
export { Choice, Field, SearchField, TextArea, TextField } from './controls/Field';
export { NumberField } from './controls/NumberField';
export { moveFocus } from './controls/rovingFocus';
export { type Segment, SegmentedSwitch } from './controls/SegmentedSwitch';
export { type Tab, Tabs } from './controls/Tabs';
export { Radio, Switch, TickBox } from './controls/Toggle';
export { Dialog, type DialogProps } from './layers/Dialog';
export { installDialogLightDismiss, isEventInsideTopLayerGuide } from './layers/dialogLightDismiss';
export { Menu, MenuButton, MenuDivider, MenuHeading, MenuItem } from './layers/Menu';
export { Popover } from './layers/Popover';
export { TooltipLayer } from './layers/TooltipLayer';
export { tooltip } from './layers/tooltip';
export { useOutsidePress } from './layers/useOutsidePress';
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
export { AgentMark, AgentPill, agentColorVariable } from './marks/AgentMark';
export {
  AutopilotGoalBadge,
  type AutopilotGoalBadgeProps,
  PARTICIPANT_STATE_KEY,
} from './marks/AutopilotGoalBadge';
export { Chip } from './marks/Chip';
export { goalColorVariables } from './marks/goalColors';
export { ProgressBar, Skeleton, Working } from './marks/Progress';
export { type GlyphStatus, Spinner, StatusGlyph } from './marks/StatusGlyph';
export { STATUS_META, STATUS_NEEDS_USER, type Tone } from './marks/statusMeta';
export { Count, KeyLabel, Tag } from './marks/Tag';
export { TerminalStatus } from './marks/TerminalStatus';
export { useWhenGone } from './useWhenGone';
