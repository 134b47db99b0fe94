// What scripts can call or read as it is: it needs nothing but its arguments.

export { isPidAlive } from '../../node/process/processes';
export { isSafeCatalogId, isSafeDocRelPath } from '../../shared/documents/safeNames';
export {
  DEBUG_RUNTIME_REL_DIR,
  DESKTOP_PROFILE_ID,
  DESKTOP_TEMPLATE_ID,
} from '../../shared/projects/defaults';
export { isHostExecutionTarget } from '../../shared/projects/projectTarget';
export { SERVER_DOWNLOAD_CATALOG } from '../catalog/builtin/builtinCatalog';
export { FEATURE_MODULES } from '../catalog/builtin/featureModules';
export { resolveContainedDocDestination } from '../catalog/documents/documentPlace';
export { _rewrite_repo_relative_links } from '../catalog/documents/links';
export { readBundledDocSource } from '../catalog/documents/renderDocument';
export { selected_documents } from '../catalog/documents/selectDocuments';
export { _compare_doc_versions } from '../catalog/documents/versions';
export { readDownloadedDocsMetaFromDisk } from '../catalog/downloads/downloadedDocuments';
export { readDownloadedBoardProfilesFromDisk } from '../catalog/downloads/downloadedProfiles';
export {
  isSkillDownloadedOnDisk,
  readDownloadedSkillsMetaFromDisk,
} from '../catalog/downloads/downloadedSkills';
export { saveDownloadedSkillBundleToDisk } from '../catalog/downloads/saveSkillBundle';
export { _get_profile_peripherals, get_merged_hardware_profiles } from '../catalog/merged/hardwareProfiles';
export { get_merged_skills_catalog } from '../catalog/merged/skills';
export { _resolve_hardware_profile_snapshot } from '../catalog/profileSnapshot';
export {
  loadRemoteCatalogCache,
  remoteCatalogCachePath,
  saveRemoteCatalogCache,
} from '../catalog/source/catalogCache';
export {
  isLocalPackageSource,
  localPackageSourceDir,
  readLocalPackageCatalog,
  readLocalPackageResource,
} from '../catalog/source/packageFolder';
export { fetchServerCatalogRemote, fetchServerResourceRemote } from '../catalog/source/resourceServer';
export { LOCAL_PACKAGE_SOURCE_URL, normalizeServerBaseUrl } from '../catalog/source/serverAddress';
export { _strip_ansi_and_redact, DEBUG_MAX_STREAM_CHARS } from '../debug/cleanOutput';
export { DEBUG_CONTEXT_FILENAME, DEBUG_SCREENSHOT_FILENAME } from '../debug/context/contextFiles';
export { DEBUG_TTL_SECONDS } from '../debug/context/record';
export { _sanitize_ui_selection } from '../debug/context/uiSelection';
export { write_debug_context } from '../debug/context/writeContext';
export { _parse_macos_ips_json_text } from '../debug/crashCapture/macCrashReport';
export { NATIVE_CRASH_SHIM_C } from '../debug/crashShim/crashShim';
export { _describe_exit_signal, _exit_code_from_spawn } from '../debug/exitCodes';
export { _read_bounded_file_tail } from '../debug/runtime/logTail';
export {
  _compute_project_source_mtime,
  _resolve_git_head_short,
  detectProjectLangLocal,
  lookupProjectMetaSafe,
} from '../debug/runtime/projectFacts';
export {
  _ensure_debug_runtime_dir,
  DEBUG_APP_LOG_FILENAME,
  debug_runtime_rel,
} from '../debug/runtime/runtimeFolder';
export { INSPECTOR_BRIDGE_SCRIPT } from '../desktop/bridge/script';
export { loadStudioProjectsSafe, resolveProjectDirFromBody } from '../desktop/deploy/project';
export { CdpConnection } from '../desktop/inspector/devtools/connection';
export { list_page_targets } from '../desktop/inspector/devtools/pageTargets';
export { CdpError } from '../desktop/inspector/devtools/webSocketClient';
export { normalize_selection } from '../desktop/inspector/selection';
export { _register_gui_preview_root, serve_gui_preview_asset } from '../desktop/preview/assets';
export { escapeHtml } from '../desktop/preview/markup';
export { resolve_gui_preview_metadata } from '../desktop/preview/metadata';
export { render_gui_preview_html } from '../desktop/preview/page';
export { INHERITED_ENV_BLOCKLIST } from '../host/commands/environment';
export { _inspector_shell_argv, isOnPath } from '../host/commands/shell';
export { _reap_detached_procs, pruneFinishedDetachedProcs } from '../host/detachedProcesses';
export { requireHostExecution } from '../host/executionScope';
export { LIVE_INSPECTOR_LANGS } from '../host/runner/liveInspector';
export { formatIsoWithLocalOffset, formatNowHms, formatNowYmd, formatNowYmdHms } from '../localTime';
export { resolveEffectiveGitDir } from '../paths/gitExclude';
export { resolveRealPath } from '../paths/realPath';
export { AUDIT_BASENAMES, SOURCE_AUDIT_EXTS } from '../projectModel/discovery/auditedFiles';
export { discoverTargetsInDirectory } from '../projectModel/discovery/discoverTargets';
export { HOST_SERVICE_DIR_NAMES } from '../projectModel/discovery/folderFacts';
export { IGNORE_SOURCE_DIRS, IGNORE_SUBPROJECT_DIRS } from '../projectModel/discovery/ignoredFolders';
export { _is_kest_repo_root } from '../projectModel/discovery/ownSourceTree';
export { _iter_project_source_files } from '../projectModel/discovery/sourceWalk';
export { hasSubprojectManifest, listCandidateSubdirsUpToDepth2 } from '../projectModel/discovery/subprojects';
export { DESKTOP_STARTER_AGENTS_MD, STARTER_AGENTS_MD } from '../projectModel/harness/agentsTemplate';
export {
  _merge_marker_block,
  _merge_marker_block_file,
  HARNESS_MARKER_BEGIN,
  HARNESS_MARKER_END,
} from '../projectModel/harness/markerBlock';
export { STARTER_CARGO_CONFIG } from '../projectModel/injection/cargoConfig';
export { _generate_cmake_toolchain_content } from '../projectModel/injection/cmakeToolchain';
export { pick_directory_native } from '../projectModel/inspection/pickDirectory';
export { readStudioProjectsForInspection } from '../projectModel/inspection/registeredProject';
export { inferDefaultRunCmd } from '../projectModel/manifest/defaultRunCommand';
export { normalizeProjectTargetSpec } from '../projectModel/manifest/normalizeTarget';
export {
  _read_existing_deploy_apps,
  _read_existing_deploy_targets,
} from '../projectModel/manifest/readManifest';
export { isValidTargetCwd, normalizeTargetCwd } from '../projectModel/manifest/targetCwd';
export { serializeTargetEntry } from '../projectModel/manifest/targetEntry';
export { isValidTargetId } from '../projectModel/manifest/targetIds';
export { writeDeployManifest } from '../projectModel/manifest/writeManifest';
export { _slugify } from '../projectModel/projectIds';
export {
  _allowed_exec_modes,
  _normalize_exec_mode,
  BOARD_EXEC_MODES,
  DESKTOP_EXEC_MODES,
} from '../projectModel/rules/execModes';
export {
  _infer_project_type,
  _is_desktop_target,
  DESKTOP_ABIS,
  PROJECT_TYPES,
} from '../projectModel/rules/projectTypes';
export {
  ALL_SUPPORTED_LANGS,
  BACKEND_STACK_LANGS,
  BSP_STACK_LANGS,
  DESKTOP_STACK_LANGS,
  STACK_EXEC_MODES,
} from '../projectModel/rules/stacks';
export { buildGoApiStarterMain } from '../projectModel/scaffold/goApiStarter';
export {
  _detect_project_lang,
  _detect_project_lang as detectPreviewProjectLang,
  hasDtsFiles,
} from '../projectModel/stacks/stackGuess';
export * from '../projectModel/starters/sources';
export { _inspect_project_artifact } from '../projects/artifact';
export { load_studio_state } from '../projects/projectStore';
export { _parse_run_record } from '../projects/runRecord';
export { _default_studio_state } from '../projects/studioState';
export { _unknown_stack_warning } from '../projects/unknownStack';
export {
  getRequestPath,
  hasValidLocalClientToken,
  isAllowedStudioHttpRequest,
  isLoopbackHostHeader,
  isPreviewAssetGetRequest,
  isTrustedBackendOrigin,
  parseStrictLoopbackHostHeader,
} from '../server/gate';
export { applyCorsHeaders } from '../server/httpServer';
export { MAX_STUDIO_JSON_BODY_BYTES, readBodyJson } from '../server/requestBody';
export * from './scriptDebugRuntime';
