use std::env::consts::{ARCH, OS};
use std::path::Path;

fn main() {
    let configuration = Path::new("tauri.conf.json").exists();
    let page = Path::new("ui/index.html").exists();
    println!(
        "[Kest · Rust + Tauri Desktop] Running on OS={OS} ARCH={ARCH} \
         (tauri.conf.json={configuration}, ui/index.html={page})"
    );
    eprintln!("NOTE This first source opens no window yet: that needs the crate tauri in Cargo.toml.");
}
