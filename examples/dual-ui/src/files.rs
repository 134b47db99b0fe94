//! The kernel's small files. One that cannot be read is a fact about the board, and no error.

use std::fs;
use std::path::{Path, PathBuf};

/// A file's text without the blanks, line ends and NUL bytes around it; empty when there is none.
pub fn text(path: impl AsRef<Path>) -> String {
    let bytes = fs::read(path).unwrap_or_default();
    let padding = |c: char| c == '\0' || c.is_whitespace();
    String::from_utf8_lossy(&bytes).trim_matches(padding).to_string()
}

pub fn number(path: impl AsRef<Path>) -> Option<i64> {
    text(path).parse().ok()
}

/// What a folder holds, by name.
pub fn entries(folder: impl AsRef<Path>) -> Vec<PathBuf> {
    let listing = fs::read_dir(folder).into_iter().flatten().flatten();
    let mut paths: Vec<_> = listing.map(|entry| entry.path()).collect();
    paths.sort();
    paths
}

pub fn name(path: &Path) -> String {
    path.file_name().unwrap_or_default().to_string_lossy().into_owned()
}
