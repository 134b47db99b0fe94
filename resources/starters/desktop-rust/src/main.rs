use std::env::consts::{ARCH, OS};

fn main() {
    println!("[Kest · Desktop Native Rust] Running on OS={OS} ARCH={ARCH}");
}
