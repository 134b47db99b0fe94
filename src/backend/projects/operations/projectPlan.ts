/*
 * Settles what a project is to be, before a folder or a record is touched. `planProject` takes one
 * decision after another, and the order matters: the stack comes first, then the profile that
 * suits it, then the project type, and from these whether it is a desktop program, on which
 * template, ABI and run mode depend. Where several sources speak, the request usually comes before
 * the inspection, and a default comes last. A chosen surface is checked once the plan stands and
 * may still change its display and run mode. Whatever does not fit ends in a refusal.
 */
import { isJsonObject, textList, trimmed, word } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { StackConfig, StudioProject } from '../../../shared/projects/records';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { _normalize_exec_mode } from '../../projectModel/rules/execModes';
import { isDesktopProject, projectTypeOf } from '../../projectModel/rules/projectFacts';
import { DESKTOP_ABIS } from '../../projectModel/rules/projectTypes';
import {
  ALL_SUPPORTED_LANGS,
  BSP_STACK_LANGS,
  DESKTOP_STACK_LANGS,
  normalizeStackId,
} from '../../projectModel/rules/stacks';
import { validate } from '../../projectModel/stacks/validate';
import { refuse } from '../../refusal';
import type { ProjectServices } from '../projectServices';
import { profile_stack_catalog } from '../stackChoices';

/** What a request, an inspection and the catalogs together make of a project. */
export interface ProjectPlan {
  name: string;
  project_type: string;
  lang: string;
  abi: string;
  exec_mode: string;
  template: string;
  /**
   * Stays `{}` unless a configuration with members has passed the check of its surface.
   */
  stack_config: StackConfig;
  modules: string[];
  target_profile: string;
  requires_display: boolean;
  peripherals: string[];
  desktop: boolean;
}

/**
 * `previous` fills in the stack configuration and modules that a request leaves out, while
 * `edited` lets an unchanged stack and profile stand where the rules would now choose otherwise.
 */
export interface PlanContext {
  /** What an imported folder turned out to be. */
  inspection?: ProjectInspection;
  /** The record whose settings the request changes. */
  edited?: StudioProject;
  /** The record that has the project's folder already. */
  previous?: StudioProject;
  defaultLang: string;
}

type Needs = Pick<ProjectServices, 'catalogs' | 'model'>;

export function planProject(body: JsonObject, context: PlanContext, needs: Needs): ProjectPlan {
  const { inspection, previous } = context;
  const { catalogs, model } = needs;
  const name =
    trimmed(body.name) || inspection?.suggested_name.trim() || refuse(uiText('Project name is required.'));
  const lang = decideStack(body, context);
  const profile = decideProfile(body, lang, context);

  // The template here is the requested one: the final one depends on `desktop`, which is itself
  // worked out from these facts.
  const facts = {
    project_type: word(body.project_type) || inspection?.project_type,
    target_profile: profile,
    template: requestedTemplate(body),
    abi: word(body.abi),
    lang,
  };
  const projectType = projectTypeOf(facts);
  const desktop = isDesktopProject({ ...facts, project_type: projectType });
  const row = catalogs.hardwareProfiles().find(({ id }) => id === profile);
  // A desktop program can do without a catalog row, a board cannot: the profile `no.such` ends
  // here.
  if (!desktop && !row) refuse(uiText("Unknown target board profile '{p0}'.", { p0: profile }));

  const template = decideTemplate(body, desktop, inspection);
  const wantedMode = word(body.exec_mode) || inspection?.recommended_exec_mode || '';
  // One reason is enough for `requires_display`. For `peripherals` the first list with an entry
  // wins, so an empty list in the request clears nothing: the detected ones follow, then a copy of
  // the profile's.
  const plan: ProjectPlan = {
    name,
    project_type: projectType,
    lang,
    abi: decideAbi(body, lang, desktop, inspection),
    exec_mode: _normalize_exec_mode(wantedMode, desktop, lang, projectType),
    template,
    stack_config: {},
    modules: [],
    target_profile: profile,
    requires_display:
      body.requires_display === true ||
      inspection?.requires_display === true ||
      (desktop && projectType === 'desktop-app') ||
      ['local-hmi-preview', 'desktop-native-app'].includes(template) ||
      row?.headless === false,
    peripherals: [textList(body.peripherals), inspection?.detected_peripherals ?? []].find(
      (names) => names.length > 0,
    ) ?? [...catalogs.profilePeripherals(profile)],
    desktop,
  };

  // Only a missing `stack_config` falls back to the earlier one; null or `{}` leaves the plan's
  // empty one. With the modules null falls back too, and it takes an empty list to clear them.
  const stackConfig = body.stack_config === undefined ? previous?.stack_config : body.stack_config;
  if (hasMembers(stackConfig)) applyStackConfig(plan, stackConfig, body, context, needs);
  const modules = body.modules ?? previous?.modules ?? [];
  const moduleError = model.moduleError(modules, profile);
  if (moduleError) refuse(moduleError);
  plan.modules = [...new Set(textList(modules))];
  return plan;
}

/** A chosen surface must be one that the profile offers for the stack; it also says how the program runs. */
function applyStackConfig(
  plan: ProjectPlan,
  config: JsonValue,
  body: JsonObject,
  { inspection, edited }: PlanContext,
  { catalogs }: Needs,
): void {
  if (!isJsonObject(config)) refuse(uiText('Invalid stack configuration.'));
  // A request without a profile counts as one for the reference board. If the plan has moved to
  // the desktop's profile, the configuration was chosen for another target and is refused.
  if (requestedProfile(body) !== plan.target_profile)
    refuse(uiText('The selected target and tech stack do not match.'));
  const surface = trimmed(config.surface);
  const row = [...catalogs.hardwareProfiles(), ...catalogs.builtin.hardware_profiles].find(
    ({ id }) => id === plan.target_profile,
  );
  // A copy, so that the stack added below does not end up in the catalog's own group.
  const choices = { ...(row && profile_stack_catalog(row).groups[plan.project_type]) };

  // An imported project may keep a stack that the catalog does not offer.
  const wasImportedSo =
    edited?.imported_existing && edited.lang === plan.lang && edited.target_profile === plan.target_profile;
  // The surface is text from the request: a plain lookup of `constructor` would find an inherited
  // member.
  const offered = Object.hasOwn(choices, surface) ? choices[surface] : undefined;
  if (offered && (inspection?.lang === plan.lang || wasImportedSo))
    choices[surface] = [...offered, plan.lang];

  const error = validate(config, plan.lang, choices);
  if (error) refuse(error);
  plan.stack_config = config;
  // From here the surface alone decides: `requires_display: true` in the request becomes false
  // with the surface `cli`.
  plan.requires_display = surface === 'desktop-ui' || surface === 'hmi';
  if (surface === 'web' || surface === 'service') plan.exec_mode = 'service';
}

/**
 * `typeof null` is 'object', hence the first test. The keys of a text are its character positions,
 * so 'ab' has members and is later refused as no object, while numbers and booleans are passed
 * over.
 */
function hasMembers(value: JsonValue | undefined): value is JsonValue {
  return (
    value !== null && ['object', 'string'].includes(typeof value) && Object.keys(Object(value)).length > 0
  );
}

export const requestedProfile = (body: JsonObject) => trimmed(body.target_profile) || REFERENCE_BOARD_PROFILE;

const requestedTemplate = (body: JsonObject) => trimmed(body.template) || 'minimal';

/**
 * Other spellings are brought to one id first, as `C++` to `cpp`; an id that is not supported then
 * becomes `rust` without a refusal.
 */
function decideStack(body: JsonObject, { inspection, defaultLang }: PlanContext): string {
  const lang = normalizeStackId(word(body.lang) || inspection?.lang || defaultLang);
  return ALL_SUPPORTED_LANGS.has(lang) ? lang : 'rust';
}

/** Desktop programs get the desktop's profile whatever was asked for; drivers never do. */
function decideProfile(body: JsonObject, lang: string, { inspection, edited }: PlanContext): string {
  const requested = requestedProfile(body);
  // This must come before the other rules: an edited record whose stack and profile stay the same
  // keeps its profile, even one that they would replace.
  if (edited?.lang === lang && edited.target_profile === requested) return requested;
  const boardProfile = requested === DESKTOP_PROFILE_ID ? REFERENCE_BOARD_PROFILE : requested;
  const type = word(body.project_type);
  if (BSP_STACK_LANGS.has(lang) || type === 'bsp-driver-dts') return boardProfile;
  if (inspection) return inspection.is_desktop ? DESKTOP_PROFILE_ID : boardProfile;
  const facts = {
    project_type: type,
    target_profile: requested,
    template: requestedTemplate(body),
    abi: word(body.abi),
    lang: word(body.lang),
  };
  const isDesktop = isDesktopProject(facts) || DESKTOP_STACK_LANGS.has(lang);
  return isDesktop ? DESKTOP_PROFILE_ID : requested;
}

/**
 * An import ignores the requested template. `minimal` is also what a request without a template
 * asks for, so a desktop program gets `desktop-native-app` in both cases.
 */
function decideTemplate(body: JsonObject, desktop: boolean, inspection?: ProjectInspection): string {
  if (inspection) return 'imported-existing';
  const template = requestedTemplate(body);
  return desktop && template === 'minimal' ? 'desktop-native-app' : template;
}

function decideAbi(
  body: JsonObject,
  lang: string,
  desktop: boolean,
  inspection: ProjectInspection | undefined,
): string {
  const wanted = word(body.abi) || inspection?.recommended_abi;
  // A desktop takes only an ABI from its own set and drops others silently; a board takes the
  // wanted one as it is.
  if (desktop) return wanted && DESKTOP_ABIS.has(wanted) ? wanted : 'host-native';
  return wanted || (lang === 'kernel-module' ? 'gnu.2.30' : 'musl');
}
