use std::env::consts::{ARCH, OS};

// The colours of the light theme; the window that is to come needs the others too.
pub const CANVAS: &str = "#FAF8F5";
#[allow(dead_code)]
pub const TEXT_PRIMARY: &str = "#282C33";
#[allow(dead_code)]
pub const ACCENT_BLUE: &str = "#0969DA";

fn main() {
    println!("[Kest · Rust + egui Native Desktop GUI] Running on OS={OS} ARCH={ARCH} Theme=VavAyuLight({CANVAS})");
    eprintln!("NOTE This first source opens no window yet: that needs the crate eframe in Cargo.toml.");
}
